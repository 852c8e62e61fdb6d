#include "px/detail/menu_tree.h"

#include "base/guarded.h"
#include "base/string_buffer.h"
#include "px/keys.h"

#include <optional>

namespace
{

px_menu_delegate* g_px_menu_delegate = nullptr;

// These are always on offer, and work by their letter with Control even where nothing binds it.
constexpr std::pair<std::string_view, uint32_t> standard_commands[] = {
    { "select_all", 'a' }, { "cut", 'x' },  { "copy", 'c' },
    { "paste", 'v' },      { "undo", 'z' }, { "redo_or_repeat", 'y' },
};

void apply_standard_command(std::string_view command, menu_state_t* state)
{
    for (const auto& [name, letter] : standard_commands)
    {
        if (command != name)
            continue;
        state->enabled = state->visible = true;
        if (state->keys.empty())
            state->keys = { { letter, px_modifier_control } };
    }
}

// Nothing for an item that is hidden.
std::optional<menu_line> update_item(const menu_share& item, menu_place place, px_window_t* window)
{
    if (!g_px_menu_delegate || item->is_submenu())
        return menu_line{ item, item->caption };
    if (item->command.empty() && place == menu_place::popup && !item->caption.empty())
        return menu_line{ .item = item, .caption = item->caption, .enabled = false };
    if (item->command.empty())
        return std::nullopt;

    menu_state_t state{ item->caption.c_str() };
    string_buffer caption;
    guarded([&] { g_px_menu_delegate->update(item->command.c_str(), window, &state, &caption); });
    apply_standard_command(item->command, &state);
    if (!state.visible)
        return std::nullopt;
    return menu_line{ item, state.caption ? state.caption : "", state.enabled, state.checked, std::move(state.keys) };
}

} // namespace

std::vector<menu_line> update_menu(const menu_share& menu, menu_place place, px_window_t* window)
{
    std::vector<menu_line> lines;
    const auto ends_with_separator = [&] { return !lines.empty() && lines.back().item->is_separator(); };
    for (size_t i = 0; i < menu->children.size(); ++i)
    {
        const menu_share item = child_of(menu, i);
        if (item->is_separator())
        {
            if (!lines.empty() && !ends_with_separator())
                lines.push_back({ item });
        }
        else if (auto line = update_item(item, place, window))
            lines.push_back(std::move(*line));
    }
    if (ends_with_separator())
        lines.pop_back();
    return lines;
}

void run_menu_command(const std::string& command, px_window_t* window)
{
    if (g_px_menu_delegate && !command.empty())
        guarded([&] { g_px_menu_delegate->run(command.c_str(), window); });
}

void px_set_menu_delegate(px_menu_delegate* delegate)
{
    g_px_menu_delegate = delegate;
}

px_menu_delegate* px_get_menu_delegate()
{
    return g_px_menu_delegate;
}
