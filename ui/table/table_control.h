#pragma once

#include "ui/table/row_choreography.h"
#include "ui/table/row_drag.h"
#include "ui/table/row_selection.h"
#include "ui/table/row_slots.h"
#include "ui/table/table_control_handler.h"
#include "ui/table/table_data_source.h"
#include "ui/widgets/scroll_target.h"

#include <optional>

// A list of rows of one height, as the content of a scroll area. Only the rows in view have controls, so its length
// costs nothing. It offers the commands "move" and "move_to".
class table_control : public themed_control, public table_data_source::subscriber, public scroll_target
{
public:
    using animation_style = row_choreography::style_t;

    // The source and the class names are borrowed; null names are those of the meta classes. A derived class defers
    // the making of rows, and calls load_rows when it is ready.
    table_control(table_data_source* source, const char* theme_class, const char* row_theme_class, bool defer = false);
    ~table_control() override;

    static const meta_class* class_get_class();
    const meta_class* get_class() const override { return class_get_class(); }

    table_control_handler* handler = nullptr;
    bool fit_rows_to_width = false; // rows are as wide as the view, and never scroll sideways
    bool animate_updates = true;

    // Rows.

    int get_num_rows() const { return source().get_num_rows(); }
    // 0 until a row has been measured.
    double get_row_height() const { return row_height; }
    double get_row_width() const { return fit_rows_to_width ? viewport.width() : bounds().width(); }
    // -1 where there is none.
    int row_at_control_position(double y) const;
    // The control of a row, and the row of a control. Null and -1 when the row is not in view.
    table_row* get_row_control(int row) const { return slots.find(row); }
    int row_for_control(const table_row* shown) const { return slots.row_of(shown); }
    // The number that the handler knows the row by.
    virtual int translate_row(int row) { return row; }

    // The selection.

    void select_row(int row, unsigned flags);
    bool is_selected(int row) const { return selection.contains(row); }
    // The primary row, else the first selected one, else -1.
    int get_selected_row() const;
    const index_set& get_selection() const { return selection.get_rows(); }
    // Does nothing before the first layout.
    void scroll_to_show_row(int row);

    // These pass over the rows that the handler refuses.
    void move_by_lines(bool forward);
    void move_by_pages(bool forward);
    void move_to_begin();
    void move_to_end();
    virtual void move_left() {}
    virtual void move_right() {}

    // Reordering with the mouse: table_reordering.cpp. Points are the list's own. A drag ends when its row goes.

    // Does nothing unless the row is in view and the source lets it move.
    void begin_drag(int row, point p);
    bool is_dragging_row() const { return drag.has_value(); }
    void update_drag(point p);
    void commit_drag();
    void cancel_drag();
    // The parent that a row gets when it is dropped there.
    virtual int calculate_drag_parent_row(int /*drop_row*/) { return -1; }

    // What the theme sets.

    void set_row_padding(rect padding);
    rect get_row_padding() const { return row_padding; }
    void set_indent_offset(double offset);
    double get_indent_offset() const { return indent_offset; }
    void set_dark_content(bool dark);
    bool get_dark_content() const { return dark_content; }

    // For the source, and for an owner that makes many changes at once. The source is not asked until a batch ends.
    void begin_update() override;
    void end_update() override;
    void rows_inserted(int first, int count, bool animate) override;
    void rows_erased(int first, int count, bool animate) override;
    void rows_updated(int first, int count) override;

    void setup_scrolling(scroller* area) override { scroll_area = area; }
    void on_viewport_changed(rect visible, rect destination) override;
    void track_position(point position) override;
    point get_tracked_position() override;
    point get_step_size() override { return { 1, float(row_height) }; }
    bool allow_horizontal_scrolling() override { return !fit_rows_to_width; }
    bool is_content_light() override { return !dark_content; }

    control_size calculate_size() override;
    void on_child_size_dirty(control* child) override;
    void on_layout() override;
    bool want_input_focus() override { return true; }
    bool handle_event(const px_event_t* event) override;
    void create_commands(command_list* commands) override;

protected:
    // Does the work that changes have left, unless a batch is open.
    void load_rows();
    bool is_updating() const { return update_depth > 0; }
    const row_slots& loaded_rows() const { return slots; }
    virtual SP<table_row> wrap_control(int row, SP<control> content);
    // Measures the rows again, after a change of what their size depends on.
    void calculate_row_bounds();

    // For the next batch, in which the row is expanded or collapsed.
    void set_update_animation_style(animation_style style, int row);
    void reset_animation_style() { set_update_animation_style(animation_style::ordinary, -1); }

private:
    // What waits for the end of the outermost batch.
    struct pending_work
    {
        bool animated = false;
        bool positions_dirty = false;
        bool size_dirty = false;
        bool widest_lost = false;
        bool dragged_row_updated = false;
        int shift = 0; // by how many rows all controls have still to move, since rows came or went above
    };

    void follow_viewport();
    // The row has got another number; -1 when it has gone.
    void move_tracked_row(int row);
    bool calculate_subscription();
    void fetch_rows(int first_rising_row);
    SP<table_row> update_cell(int row, SP<control> content);
    void drop_rows(const row_slots::row_list& rows);
    void drop_leaving_rows();
    void shift_rows(int rows);
    void calculate_positions(bool animate);
    void calculate_row_widths();
    void note_width(int row, table_row* shown);
    void forget_widest_row();
    void set_row_height(double height);
    rect row_bounds(int row) const;

    bool is_animation_on() const;
    int num_loaded_rows_with_parent(int row) const;
    void shunt_controls_for_drag();
    void renew_dragged_row();
    row_drag put_down_dragged_row();
    int drop_parent(int row, int drop_row);

    bool can_select(int row) const { return !handler || handler->can_select_row(row); }
    int find_selectable_row(int from, int step) const;
    void go_to_row(int row);
    void show_selection(bool animate);

    row_slots slots;
    row_selection selection;
    row_choreography choreography;
    int animation_row = -1;
    std::optional<row_drag> drag;
    int* moved_to = nullptr; // while the source moves a dragged row: takes the number of the next new one
    int update_depth = 0;
    pending_work pending;

    scroller* scroll_area = nullptr;
    rect viewport;
    int first_visible_row = 0;
    int tracked_row = -1;
    point tracked_position; // within the tracked row, if there is one

    double row_height = 0;
    double widest_row_width = 0; // among the rows that have been in view
    int widest_row = -1;

    const char* const row_theme_class;
    rect row_padding = { 1, 1, 1, 1 };
    double indent_offset = 0;
    bool dark_content = false;
};
