#pragma once

#include "ui/table/expandable_table_data_source.h"
#include "ui/table/table_control.h"

// Follows the setting "tree_animation_enabled": whether a row that the user opens or closes does so with an animation.
extern bool g_animate_tree_expansion;

// A list over a tree-shaped source, whose rows expand and collapse. A row is one of the visible ones, unless it is
// called a source row.
class tree_control : public table_control
{
public:
    // The source and the class name are borrowed.
    tree_control(table_data_source* source, const char* theme_class);
    ~tree_control() override;

    static const meta_class* class_get_class();
    const meta_class* get_class() const override { return class_get_class(); }

    int map_local_row_to_source(int row) const { return visible_rows.local_to_source(row); }
    // -1 when it is hidden.
    int map_source_row_to_local(int source_row) const { return visible_rows.source_to_local(source_row); }

    bool is_expandable(int row) { return visible_rows.is_expandable(row); }
    bool is_expanded(int row) const { return visible_rows.is_expanded(row); }
    void expand_row(int row, bool animate);
    // Afterwards the source row is visible.
    void expand_parents_for_source_row(int source_row, bool animate);
    // The first row and all below it.
    void expand_all() { visible_rows.expand_all(); }
    // Both leave a top-level row alone unless that level is indented: it has no button to open it again.
    void toggle_expanded_for_row(int row, bool animate);
    void recurse_toggle_expanded_for_row(int row);

    // What the theme sets.
    void set_indent(int width);
    int get_indent() const { return indent; }
    void set_indent_top_level(bool on);
    bool get_indent_top_level() const { return indent_top_level; }

    int translate_row(int row) override { return map_local_row_to_source(row); }
    // Collapses the selected row, or else selects its parent.
    void move_left() override;
    void move_right() override { expand_row(get_selected_row(), g_animate_tree_expansion); }
    int calculate_drag_parent_row(int drop_row) override;
    void end_update() override;

private:
    SP<table_row> wrap_control(int row, SP<control> content) override;
    bool can_toggle(int row);

    expandable_table_data_source visible_rows;
    int indent = 8;
    bool indent_top_level = true;
};
