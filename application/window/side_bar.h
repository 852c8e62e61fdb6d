#pragma once

#include "application/window/expand_on_click_handler.h"
#include "ui/table/concat_table_data_source.h"
#include "ui/theme/themed_control.h"

class scroll_area_control;
class sheet_list;
class tree_control;

// The tree at the left of a window. Its rows come in sections, each with a source and a handler of its own.
class side_bar
{
public:
    static constexpr double minimum_width = 50;

    // The sheets must outlive this.
    explicit side_bar(sheet_list* sheets);
    ~side_bar();

    // The frame around the tree, which the window shows or not.
    control* get_control() const { return frame.get(); }
    tree_control& tree() const { return *tree_; }
    concat_table_data_source& rows() { return rows_; }

    // Gives the tree the keys, and marks the row from which they start.
    void focus();

    // The open files are the first section.
    void show_file_section(bool show);

    // Any other section is added as the last. Both are borrowed until they are removed, and the handler gets the
    // source's row numbers. Whoever calls these asks window_display::maybe_show_side_bar afterwards.
    void add_section(table_data_source* source, table_control_handler* handler);
    void remove_section(table_data_source* source, table_control_handler* handler);
    bool has_sections() const { return rows_.num_sources() > 0; }

    // The tree shows all changes between these two calls at once, and without animation.
    void begin_update();
    void end_update();

    // The width at which all rows can be read, beside a scroll bar.
    double fitting_width() const;

    double width = 150;

private:
    sheet_list* const sheets;
    concat_table_data_source rows_;
    const SP<tree_control> tree_;
    const SP<scroll_area_control> scroll_area;
    const SP<themed_control> frame;
    expand_on_click_handler click_handler;
    bool open_files_shown = false;
};
