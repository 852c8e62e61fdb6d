#pragma once

#include "base/ref_counted.h"

#include <memory>

class control;
class drag_data;

// The rows of a list, a tree or a tab strip, numbered from 0. A tree is the same flat list in depth-first order.
//
// A source has at most one subscriber and a subscriber at most one source. Neither owns the other, and either may be
// deleted first: a subscriber just leaves, and a source reports that all its rows are gone.
class table_data_source
{
public:
    class subscriber;

    table_data_source() = default;
    table_data_source(const table_data_source&) = delete;
    table_data_source& operator=(const table_data_source&) = delete;
    virtual ~table_data_source();

    // Replaces the subscriber, which leaves its previous source; null detaches. The rows at hand are not reported.
    void set_subscriber(subscriber* s);

    virtual int get_num_rows() = 0;
    // A new control that shows the row, or null for a row that shows nothing.
    virtual SP<control> create_control(int row) = 0;

    // The defaults are those of a flat list.
    virtual int get_row_indentation_level(int /*row*/) { return 0; }
    // Counts all descendants, which are the rows that follow.
    virtual int get_row_num_children(int /*row*/) { return 0; }
    // -1 at the top level.
    virtual int get_row_parent(int /*row*/) { return -1; }
    virtual bool is_expandable(int row) { return get_row_num_children(row) > 0; }

    virtual bool can_move_row(int /*row*/) { return true; }
    // "to" is the row's number after the move. A source that moves the row reports that itself, and answers true.
    virtual bool move_row(int /*from*/, int /*to*/, int /*parent*/) { return false; }

    // Dragging between tab strips. By default no row can be dragged out, and no drag is let in.
    virtual std::unique_ptr<drag_data> drag_copy_row(int row);
    virtual SP<control> preview_drag(drag_data* data);
    virtual void drag_insert_row(int /*row*/, drag_data* /*data*/) {}
    virtual void drag_erase_row(int /*row*/) {}

protected:
    // These tell the subscriber, if there is one. Inserted and updated rows must be ready to be queried. Erased rows
    // have the numbers that they had, and inside a batch they may go right after the report.
    void report_begin_update();
    void report_end_update();
    void report_rows_inserted(int first, int count, bool animate);
    void report_rows_erased(int first, int count, bool animate);
    void report_rows_updated(int first, int count);

private:
    subscriber* subscriber_ = nullptr;
    // What the subscriber has been told, so that it can be taken back when the two part.
    int reported_rows = 0;
    int open_batches = 0;
};

// Hears how the rows of a source change.
class table_data_source::subscriber
{
public:
    subscriber() = default;
    subscriber(const subscriber&) = delete;
    subscriber& operator=(const subscriber&) = delete;
    virtual ~subscriber();

    // Bracket a batch of reports, and nest. A single report may come without them.
    virtual void begin_update() = 0;
    virtual void end_update() = 0;

    virtual void rows_inserted(int first, int count, bool animate) = 0;
    virtual void rows_erased(int first, int count, bool animate) = 0;
    // The rows keep their numbers, but need new controls.
    virtual void rows_updated(int first, int count) = 0;

    // The source that this is subscribed to, or else one without rows.
    table_data_source& source() const;
    bool has_source() const { return source_ != nullptr; }
    void leave_source();

private:
    friend class table_data_source;

    table_data_source* source_ = nullptr;
};
