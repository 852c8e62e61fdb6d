#include "zuradev/ui/control/context_menu.h"

#include "ui/model/command.h"
#include "ui/settings/shared_catalogue.h"
#include "ui/window/menu_file.h"
#include "zuradev/core/wide_string.h"
#include "zuradev/ui/control/mouse_selection.h"
#include "zuradev/ui/control/pointed_text.h"
#include "zuradev/ui/control/text_control.h"
#include "zuradev/ui/control/view_setting.h"
#include "zuradev/ui/text/buffer/text_buffer.h"

namespace
{

std::vector<menu_item_t> spelling_items(const TextBuffer& buffer, int64_t position)
{
    std::vector<std::wstring> suggestions;
    SelectionRegion region;
    // Behind a word a caret means that word too: it stands there when the word has been selected.
    if (!buffer.suggestSpelling(position, suggestions, region) &&
        !(buffer.suggestSpelling(position - 1, suggestions, region) && region.b == position))
        return {};

    std::vector<menu_item_t> items;
    const auto add = [&](const std::string& caption, const char* command, value_map args) {
        items.push_back({ caption, make_command_string(command, std::move(args)) });
    };
    for (const std::wstring& suggestion : suggestions)
    {
        const std::string correction = toUtf8(suggestion);
        add(correction, "correct_spelling",
            { { "correction", correction }, { "begin", region.a }, { "end", region.b } });
    }
    if (suggestions.empty())
        items.push_back({ "(No Suggestions)" });

    const std::string word = toUtf8(buffer.substr(region));
    items.push_back({ "-" });
    add("Ignore " + word, "ignore_word", { { "word", word } });
    items.push_back({ "-" });
    return items;
}

point below_last_caret(const zuradev_text_control& control)
{
    const SelectionSet& selection = control.view->selectionSet();
    const point below = control.position_to_window(selection.empty() ? 0 : selection.back().b) +
                        point{ 0, control.view->lineHeight() - 1 };
    // The caret may be scrolled out of sight.
    const rect visible = control.clipped_window_space_bounds();
    return { std::max(visible.x1, std::min(below.x, visible.x2)), std::max(visible.y1, std::min(below.y, visible.y2)) };
}

} // namespace

std::optional<menu_item_t> make_context_menu(const zuradev_text_control& control, point position)
{
    const bool is_widget = view_setting(control.view, "is_widget", false);
    value items;
    if (!load_value_for_menu(is_widget ? "Widget Context.corvane-menu" : "Context.corvane-menu", g_catalogue, &items))
        return std::nullopt;

    menu_item_t root;
    if (!control.is_over_gutter(position))
        root.children = spelling_items(*control.buffer(), control.window_to_position(position));
    load_menu_from_value(items, &root);
    return root;
}

void show_context_menu(zuradev_text_control& control, std::optional<point> position)
{
    const SP<zuradev_text_control> keep = &control;
    const point at = position ? *position : below_last_caret(control);
    if (position && !is_over_selection(control, at))
        place_caret(control, at);
    control.acquire_input_focus();

    if (std::optional<menu_item_t> menu = make_context_menu(control, at); menu && control.get_px_window())
        px_show_popup_menu(control.get_px_window(), at, std::move(*menu));
}
