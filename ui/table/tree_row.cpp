#include "ui/table/tree_row.h"

#include "px/keys.h"
#include "ui/control/meta_class.h"
#include "ui/table/tree_control.h"
#include "ui/widgets/show_control.h"

namespace
{

constexpr double button_gap = 1;

tree_control* tree_of(const control* row)
{
    return row ? dynamic_cast<tree_control*>(row->parent()) : nullptr;
}

} // namespace

disclosure_button_control::disclosure_button_control()
{
    set_on_click_with_modifiers([this](unsigned modifiers) { on_click(modifiers); });
}

const meta_class* disclosure_button_control::class_get_class()
{
    static const meta_class meta("disclosure_button_control", create_property_map(), button_control::class_get_class());
    return &meta;
}

void disclosure_button_control::on_click(unsigned modifiers)
{
    tree_control* const tree = tree_of(parent());
    const int row = tree ? tree->row_for_control(static_cast<table_row*>(parent())) : -1;
    if (row < 0)
        return;
    if (modifiers & px_modifier_alt)
        tree->recurse_toggle_expanded_for_row(row);
    else
        tree->toggle_expanded_for_row(row, g_animate_tree_expansion);
}

tree_row::tree_row(SP<control> content, int level) : table_row(std::move(content), nullptr), level(level) {}

const meta_class* tree_row::class_get_class()
{
    static const meta_class meta("tree_row", create_property_map(), table_row::class_get_class());
    return &meta;
}

void tree_row::set_expansion(bool expandable, bool expanded)
{
    set_state(this, state_expandable, expandable, false);
    show_disclosure_button(expandable);
    if (button)
        button->set_expanded(expanded);
}

void tree_row::show_disclosure_button(bool show)
{
    if (show == (button && button->parent()))
        return;
    if (!button)
        button = new disclosure_button_control;
    show_control(this, button.get(), show);
    mark_layout_dirty();
}

bool tree_row::is_indented() const
{
    const tree_control* tree = tree_of(this);
    return tree && (level != 0 || tree->get_indent_top_level());
}

double tree_row::indentation() const
{
    if (!is_indented())
        return 0;
    const tree_control* tree = tree_of(this);
    return tree->get_indent_offset() + double(tree->get_indent_top_level() ? level : level - 1) * tree->get_indent();
}

control_size tree_row::calculate_size()
{
    control_size size = table_row::calculate_size();
    size.preferred.x += indentation() - get_content()->get_alignment_point().x;
    return size;
}

point tree_row::get_alignment_point()
{
    const rect& content = get_content()->bounds();
    return get_content()->get_alignment_point() + point{ content.x1, content.y1 };
}

void tree_row::on_layout()
{
    themed_control::on_layout();
    const auto centred = [this](double height) { return std::floor((bounds().height() - height) / 2); };

    const point size = content_size();
    const point origin = { padding().x1 + indentation() - get_content()->get_alignment_point().x, centred(size.y) };
    const table_control* const table = get_table();
    const double room = std::max(bounds().width() - padding().x2 - origin.x, 0.0);
    const double width = table && table->fit_rows_to_width ? std::min(size.x, room) : size.x;
    get_content()->set_bounds({ origin.x, origin.y, origin.x + width, origin.y + size.y });

    if (!button)
        return;
    button->calculate_bounds();
    const double right = is_indented() ? origin.x - button_gap : 0;
    button->set_position({ right - button->bounds().width(), centred(button->bounds().height()) });
}
