#include "application/overlay/quick_panel_source.h"

#include "ui/table/entry_container.h"
#include "ui/table/filter_label_control.h"

namespace
{

constexpr double side_margin = 2;
constexpr double line_gap = 2;

} // namespace

quick_panel_source::quick_panel_source(std::vector<filter_entry>& entries, std::unique_ptr<memory_arena> arena,
                                       const char* name, line_table further_lines, bool monospace)
    : filter_source(entries, std::move(arena), name), further_lines(std::move(further_lines)), monospace(monospace)
{}

SP<control> quick_panel_source::create_control(int row)
{
    const int index = entry_index_for_row(row);
    if (index < 0)
        return nullptr;

    std::vector<SP<filter_label_control>> lines = { make_quick_panel_label(monospace) };
    lines[0]->set_theme_class_name(label_class);
    lines[0]->text = entry_for_row(row).text;
    lines[0]->matched = matched_positions(row);
    for (const std::vector<const_substring>& column : further_lines)
    {
        const auto& label = lines.emplace_back(monospace ? make_monospace_filter_label() : make_filter_label());
        label->set_theme_class_name(path_label_class);
        label->text = size_t(index) < column.size() ? column[size_t(index)] : const_substring();
    }

    point size = { 0, -line_gap };
    for (const auto& label : lines)
    {
        label->set_position({ side_margin, size.y + line_gap });
        label->calculate_bounds();
        size = { std::max(size.x, label->bounds().x2 + side_margin), label->bounds().y2 };
    }

    const SP<control> container = new entry_container(size, {});
    for (const auto& label : lines)
        container->add_child(label);
    return container;
}

SP<filter_label_control> make_quick_panel_label(bool monospace)
{
    return monospace ? make_large_monospace_filter_label() : make_large_filter_label();
}
