#include "application/overlay/command_palette_overlay.h"

#include "application/overlay/command_palette_source.h"
#include "application/overlay/filter_window.h"
#include "application/sheet/sheet_list.h"
#include "px/main_queue.h"
#include "ui/input/input_automata.h"
#include "ui/window/window.h"

namespace
{

constexpr size_t arena_block_size = 16 * 1024;

// For each letter. It outweighs the number and the places of the words, but no gap between the letters.
constexpr int project_cost = 16;
// From here on in a word, the letters outweigh some gaps too. Each blank in "Toggle Word Wrap" is one, and a project's
// "wordwrap" has none.
constexpr int long_word = 5;
constexpr int long_word_cost = 48;

const_substring describe_key(const binding_map* map, const std::string& command, memory_arena* arena)
{
    const binding* bound = map ? map->binding_for_command(command) : nullptr;
    if (!bound)
        return {};
    string_buffer text;
    return dupstr(key_sequence_description(bound->keys.data(), bound->keys.data() + bound->keys.size(), &text), arena);
}

// What a project has named stands behind the editor's own commands that match as well.
filter_entry make_entry(const command_t& entry, memory_arena* arena)
{
    filter_entry made = make_filter_entry(entry.caption, arena, true);
    if (!entry.is_of_project)
        return made;
    // In lower case, "WordWrap" is one word.
    string_buffer cost;
    build_cost_string(made.filter_text, &cost);
    int letters = 0;
    for (size_t i = 0; i < cost.size(); ++i)
    {
        letters = made.filter_text[i] == ' ' ? 0 : letters + 1;
        const int more = letters >= long_word ? long_word_cost : project_cost;
        cost.data()[i] = char(std::min<int>(int8_t(cost.data()[i]) + more, INT8_MAX));
    }
    made.cost = dupstr(cost, arena);
    return made;
}

std::unique_ptr<filter_source> make_rows(const std::vector<command_t>& commands, const binding_map* map)
{
    auto arena = std::make_unique<memory_arena>(arena_block_size);
    std::vector<filter_entry> entries;
    std::vector<const_substring> keys;
    for (const command_t& entry : commands)
    {
        entries.push_back(make_entry(entry, arena.get()));
        keys.push_back(describe_key(map, entry.command, arena.get()));
    }
    return std::make_unique<command_palette_source>(entries, std::move(arena), std::move(keys));
}

} // namespace

command_palette_overlay::command_palette_overlay(command_palette_command_source* source, sheet_list* sheets,
                                                 filter_window_state* state, settings_loader* loader)
    : source(source), sheets(sheets), state(state), loader(loader)
{}

void command_palette_overlay::show(const value& args)
{
    // Commands are judged by who has the keys: that is to be the document, where a choice runs, and not a panel or the
    // overlay's own field.
    if (!get_filter_window())
        sheets->focus_group(sheets->selected_group());
    // A plugin that hears of it may have put another overlay in the place of this one.
    if (!get_window())
        return hide();
    if (!get_filter_window())
        list_commands();
    begin_typing(args);
}

void command_palette_overlay::list_commands()
{
    window* const top = get_window();
    const sheet* const shown = sheets->get_selected_sheet(true);
    commands = collect_palette_entries(top->get_root_control(), source, shown ? shown->get_view().get() : nullptr);

    set_filter_window(new filter_window(make_rows(commands, top->get_input_automata()->get_binding_map()), nullptr,
                                        state, loader, compact_row_class, 0));
    get_filter_window()->on_done = [this](int index) { finish(index); };
}

void command_palette_overlay::finish(int index)
{
    if (index >= 0)
    {
        px_set_timeout(
            [command = commands[size_t(index)].command, root = SP(get_window()->get_root_control())] {
                if (root->get_px_window())
                    exec_command(command, root.get());
            },
            0);
        sheets->focus_group(sheets->selected_group());
    }
    hide();
}
