#include "ui/table/tree_control.h"

#include "ui/control/properties.h"
#include "ui/table/tree_row.h"

bool g_animate_tree_expansion = true;

namespace
{

property_map create_meta_class()
{
    using self = tree_control;
    property_map map = create_property_map();
    add_property<self>(&map, "indent", &self::get_indent, &self::set_indent);
    add_property<self>(&map, "indent_top_level", &self::get_indent_top_level, &self::set_indent_top_level);
    return map;
}

} // namespace

tree_control::tree_control(table_data_source* tree, const char* theme_class)
    : table_control(nullptr, theme_class, nullptr, true), visible_rows(tree)
{
    visible_rows.set_subscriber(this);
    load_rows();
}

// Otherwise the rows would report their end to a tree that is half gone.
tree_control::~tree_control()
{
    leave_source();
}

const meta_class* tree_control::class_get_class()
{
    static const meta_class meta("tree_control", create_meta_class(), table_control::class_get_class());
    return &meta;
}

void tree_control::expand_row(int row, bool animate)
{
    set_update_animation_style(animation_style::expansion, row);
    visible_rows.expand_row(row, animate);
    reset_animation_style();
}

void tree_control::expand_parents_for_source_row(int source_row, bool animate)
{
    const int parent = source_row < 0 ? -1 : visible_rows.source().get_row_parent(source_row);
    if (parent < 0)
        return;
    expand_parents_for_source_row(parent, animate);
    expand_row(map_source_row_to_local(parent), animate);
}

bool tree_control::can_toggle(int row)
{
    return indent_top_level || visible_rows.get_row_indentation_level(row) != 0;
}

void tree_control::toggle_expanded_for_row(int row, bool animate)
{
    if (!can_toggle(row))
        return;
    if (!is_expanded(row))
        return expand_row(row, animate);
    set_update_animation_style(animation_style::expansion, row);
    visible_rows.collapse_row(row, animate);
    reset_animation_style();
}

void tree_control::recurse_toggle_expanded_for_row(int row)
{
    if (!can_toggle(row))
        return;
    if (is_expanded(row))
        visible_rows.recurse_collapse_row(row);
    else
        visible_rows.recurse_expand_row(row);
}

void tree_control::set_indent(int width)
{
    if (std::exchange(indent, width) != width)
        calculate_row_bounds();
}

void tree_control::set_indent_top_level(bool on)
{
    if (std::exchange(indent_top_level, on) != on)
        calculate_row_bounds();
}

void tree_control::move_left()
{
    const int row = get_selected_row();
    if (is_expandable(row) && is_expanded(row))
        toggle_expanded_for_row(row, g_animate_tree_expansion);
    else if (const int parent = visible_rows.get_row_parent(row); parent >= 0)
        select_row(parent, select_flags_go_to);
}

int tree_control::calculate_drag_parent_row(int drop_row)
{
    const int above = drop_row - 1;
    return is_expandable(above) && is_expanded(above) ? above : visible_rows.get_row_parent(above);
}

void tree_control::end_update()
{
    table_control::end_update();
    if (is_updating())
        return;
    loaded_rows().for_each([this](int row, table_row* shown) {
        static_cast<tree_row*>(shown)->set_expansion(is_expandable(row), is_expanded(row));
    });
}

SP<table_row> tree_control::wrap_control(int row, SP<control> content)
{
    const auto shown = make_sp<tree_row>(std::move(content), visible_rows.get_row_indentation_level(row));
    shown->set_expansion(is_expandable(row), is_expanded(row));
    return shown;
}
