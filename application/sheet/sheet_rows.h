// The tabs of a group as rows, for the side bar and for the strip.
#pragma once

#include "application/sheet/sheet.h"
#include "ui/table/table_data_source.h"
#include "ui/widgets/drag_data.h"
#include "ui/widgets/label_control.h"

class sheet_group;

// Shows a sheet's name, whatever that becomes.
class sheet_label final : public fading_label_control
{
public:
    explicit sheet_label(sheet* named);

    // Not held: the label of a closed sheet stays for as long as it takes to slide away.
    sheet* const named;

private:
    observer watcher;
};

class sheet_rows : public table_data_source
{
public:
    explicit sheet_rows(sheet_group& group) : group(group) {}

    int get_num_rows() override;
    SP<control> create_control(int row) override;
    bool can_move_row(int) override { return false; }

    using table_data_source::report_rows_erased;
    using table_data_source::report_rows_inserted;

protected:
    sheet_group& group;
};

// What a dragged tab carries.
struct dragged_sheet final : drag_data
{
    dragged_sheet(SP<sheet> dragged, int group, int index)
        : dragged(dragged), origin(dragged->list), group(group), index(index)
    {}

    // Null for a payload of another kind.
    static dragged_sheet* in(drag_data* payload);
    bool extract(const_substring type, void** out) override;

    const SP<sheet> dragged;
    const sheet_list* const origin; // only to compare
    const int group;
    const int index;
};

// These rows can be dragged from strip to strip.
class tab_rows final : public sheet_rows
{
public:
    using sheet_rows::sheet_rows;

    std::unique_ptr<drag_data> drag_copy_row(int row) override;
    SP<control> preview_drag(drag_data* payload) override;
    void drag_erase_row(int row) override;
    void drag_insert_row(int row, drag_data* payload) override;
};
