#include "application/overlay/command_palette_source.h"

#include "application/overlay/filter_window.h"
#include "ui/table/filter_label_control.h"
#include "ui/widgets/grid_container.h"

namespace
{

constexpr double side_margin = 2;
constexpr double least_gap = 12;

} // namespace

command_palette_source::command_palette_source(std::vector<filter_entry>& entries, std::unique_ptr<memory_arena> arena,
                                               std::vector<const_substring> keys)
    : filter_source(entries, std::move(arena), quick_panel_class), keys(std::move(keys))
{}

SP<control> command_palette_source::create_control(int row)
{
    const int index = entry_index_for_row(row);
    if (index < 0)
        return nullptr;

    const SP<filter_label_control> caption = make_large_filter_label();
    caption->set_theme_class_name(label_class);
    caption->text = entry_for_row(row).text;
    caption->matched = matched_positions(row);

    const SP<filter_label_control> key = make_filter_label();
    key->set_theme_class_name(path_label_class);
    key->text = keys[size_t(index)];

    const auto grid = make_sp<grid_container>(1, 2);
    grid->column_weights[0] = 1;
    grid->spacing = least_gap;
    grid->horizontal_margin = side_margin;
    grid->vertical_margin = 0;
    grid->add_managed_child(caption, 0, 0, align_left);
    grid->add_managed_child(key, 0, 1, align_right);
    return grid;
}
