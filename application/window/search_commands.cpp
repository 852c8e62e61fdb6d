#include "application/window/edit_window.h"
#include "application/window/window_commands.h"
#include "application/window/window_find.h"
#include "ui/settings/value_conversion.h"

namespace
{

using operation = void (find_state::*)();
using option = observable<bool> find_state::*;

bool flag_argument(const value& args, const char* key, bool fallback)
{
    get_child(args, key, &fallback);
    return fallback;
}

void search_with(edit_window& w, const value& args, const std::function<void(find_state&)>& run)
{
    w.finder().find_helper([&] { run(w.finder().state); }, flag_argument(args, "close_panel", false));
}

template <operation run>
void search(edit_window& w, const value& args)
{
    search_with(w, args, run);
}

// The option stays as it is set here.
template <operation run>
void step(edit_window& w, const value& args)
{
    w.finder().state.select_text.set(flag_argument(args, "select_text", true));
    search_with(w, args, run);
}

template <operation run>
void slurp(edit_window& w, const value&)
{
    search_with(w, {}, run);
}

template <bool skip>
void expand(edit_window& w, const value& args)
{
    search_with(w, args, [](find_state& state) { state.find_under_expand(skip); });
}

template <option member>
bool is_on(edit_window& w, const value&)
{
    return (w.finder().state.*member).get();
}

template <option member>
void toggle(edit_window& w, const value& args)
{
    const bool on = !is_on<member>(w, args);
    // "In selection" takes the selection of the sheet on display.
    search_with(w, {}, [](find_state&) {});
    (w.finder().state.*member).set(on);
}

template <option member>
constexpr window_command::row toggle_row(const char* name)
{
    return { .name = name, .run = toggle<member>, .is_checked = is_on<member> };
}

constexpr window_command::row table[] = {
    { "find_next", step<&find_state::find_next> },
    { "find_prev", step<&find_state::find_prev> },
    { "find_under", step<&find_state::find_under> },
    { "find_under_prev", step<&find_state::find_under_prev> },
    { "find_under_expand", expand<false> },
    { "find_under_expand_skip", expand<true> },
    { "find_all_under", search<&find_state::find_all_under> },
    { "find_all", search<&find_state::find_all> },
    { "replace_next", search<&find_state::replace_next> },
    { "replace_all", search<&find_state::replace_all> },
    { "slurp_find_string", slurp<&find_state::slurp_find_string> },
    { "slurp_replace_string", slurp<&find_state::slurp_replace_string> },

    toggle_row<&find_state::regex>("toggle_regex"),
    toggle_row<&find_state::case_sensitive>("toggle_case_sensitive"),
    toggle_row<&find_state::whole_word>("toggle_whole_word"),
    toggle_row<&find_state::reverse>("toggle_reverse"),
    toggle_row<&find_state::wrap>("toggle_wrap"),
    toggle_row<&find_state::in_selection>("toggle_in_selection"),
    toggle_row<&find_state::preserve_case>("toggle_preserve_case"),
    toggle_row<&find_state::highlight>("toggle_highlight"),

    { "next_result", [](edit_window& w, const value&) { w.finder().next_result(); } },
    { "prev_result", [](edit_window& w, const value&) { w.finder().prev_result(); } },
};

} // namespace

const window_command_table search_window_commands = table;
