#include "zuradev/ui/control/context_queries.h"

#include "base/log.h"
#include "ui/control/context_match.h"
#include "ui/model/command.h"
#include "zuradev/core/wide_string.h"
#include "zuradev/ui/completion/auto_complete_handler.h"
#include "zuradev/ui/control/text_control.h"
#include "zuradev/ui/control/view_setting.h"
#include "zuradev/ui/text/buffer/text_buffer.h"
#include "zuradev/ui/text/editing/fields.h"
#include "zuradev/ui/text/editing/hard_lines.h"
#include "zuradev/ui/text/scope/scope_selector.h"
#include "zuradev/ui/text/token/typing_scope.h"
#include "zuradev/ui/text/util/boost_regex.h"

namespace
{

using enum context_operator;
using view_ptr = SP<TextBufferView>;
using text_ref = const zuradev_text_control&;
using match_ref = const context_match&;

constexpr std::string_view setting_prefix = "setting.";

bool asks_for_equality(match_ref m)
{
    return m.op == equal || m.op == not_equal;
}

// Unlike context_match::holds_for, an operand of another kind is "not_equal".
bool compare(match_ref m, const value& actual)
{
    return asks_for_equality(m) && (actual == m.operand) == (m.op == equal);
}

template <class Test>
bool holds_for_regions(const view_ptr& view, match_ref m, Test test)
{
    const SelectionSet& regions = view->selectionSet();
    return m.match_all ? std::all_of(regions.begin(), regions.end(), test)
                       : std::any_of(regions.begin(), regions.end(), test);
}

template <class Test>
bool compare_regions(const view_ptr& view, match_ref m, Test test)
{
    return asks_for_equality(m) &&
           holds_for_regions(view, m, [&](SelectionRegion region) { return test(region) == (m.op == equal); });
}

bool selection_is_empty(const view_ptr& view, match_ref m)
{
    const bool expected = !m.operand.is_bool() || m.operand.as_bool();
    return compare_regions(view, m, [&](SelectionRegion region) { return region.empty() == expected; });
}

// The stretches of text that keys are about, for one region of the selection.
using stretch = SelectionRegion (*)(const view_ptr& view, SelectionRegion region);

SelectionRegion itself(const view_ptr&, SelectionRegion region)
{
    return region;
}

SelectionRegion from_line_start(const view_ptr& view, SelectionRegion region)
{
    return { beginningOfHardLine(view, region.begin()), region.end() };
}

SelectionRegion to_line_end(const view_ptr& view, SelectionRegion region)
{
    return { region.begin(), endOfHardLine(view, region.end()) };
}

// Tests the scope at the far end of the stretch.
bool scope_matches(const view_ptr& view, match_ref m, stretch part)
{
    const auto selector = parse_selector(m.operand.is_string() ? m.operand.as_string().c_str() : "");
    return compare_regions(view, m, [&](SelectionRegion region) {
        const NameStack scope = typingScope(view->buffer()->storage(), part(view, region).b);
        return selector->match(scope_segments(scopeText(scope))) != 0;
    });
}

bool text_matches(const view_ptr& view, match_ref m, stretch part)
{
    if (asks_for_equality(m) || !m.operand.is_string())
        return false;

    const bool whole = m.op == regex_match || m.op == not_regex_match;
    const bool wanted = m.op == regex_match || m.op == regex_contains;
    try
    {
        const boost::wregex pattern = compileRegex(fromUtf8(m.operand.as_string()));
        return holds_for_regions(view, m, [&](SelectionRegion region) {
            const std::wstring text = view->buffer()->substr(part(view, region));
            return (whole ? boost::regex_match(text, pattern) : boost::regex_search(text, pattern)) == wanted;
        });
    }
    catch (const std::runtime_error& error)
    {
        log_helper("query_context") << error.what() << " in regular expression " << m.operand.as_string();
        return false;
    }
}

std::string name_of(const CommandHistoryEntry& entry)
{
    const std::string_view command = entry.command;
    return std::string(command.substr(0, command.find(' ')));
}

struct context_key
{
    std::string_view name;
    bool (*holds)(text_ref text, match_ref m);
};

constexpr context_key keys[] = {
    { "auto_complete_primed",
      [](text_ref t, match_ref m) { return compare(m, t.auto_complete && t.auto_complete->primed()); } },
    { "auto_complete_visible", [](text_ref t, match_ref m) { return compare(m, bool(t.auto_complete)); } },
    { "eol_selector", [](text_ref t, match_ref m) { return scope_matches(t.view, m, to_line_end); } },
    { "following_text", [](text_ref t, match_ref m) { return text_matches(t.view, m, to_line_end); } },
    { "has_next_field", [](text_ref t, match_ref m) { return compare(m, hasNextField(t.view)); } },
    { "has_prev_field", [](text_ref t, match_ref m) { return compare(m, hasPrevField(t.view)); } },
    { "is_recording_macro", [](text_ref t, match_ref m) { return compare(m, t.buffer()->isRecordingMacro()); } },
    { "last_command", [](text_ref t, match_ref m) { return compare(m, name_of(t.buffer()->lastCommand())); } },
    { "last_modifying_command",
      [](text_ref t, match_ref m) { return compare(m, name_of(t.buffer()->lastModifingCommand())); } },
    { "num_selections", [](text_ref t, match_ref m) { return compare(m, t.view->selectionSet().size()); } },
    { "preceding_text", [](text_ref t, match_ref m) { return text_matches(t.view, m, from_line_start); } },
    { "selection_empty", [](text_ref t, match_ref m) { return selection_is_empty(t.view, m); } },
    { "selector", [](text_ref t, match_ref m) { return scope_matches(t.view, m, itself); } },
    { "text", [](text_ref t, match_ref m) { return text_matches(t.view, m, itself); } },
};
static_assert(std::ranges::is_sorted(keys, {}, &context_key::name));

} // namespace

std::optional<bool> query_text_context(const zuradev_text_control& text, const context_match& condition)
{
    const std::string_view name = condition.key;
    const context_key* key = std::ranges::lower_bound(keys, name, {}, &context_key::name);
    if (key != std::end(keys) && key->name == name)
        return key->holds(text, condition);
    if (name.starts_with(setting_prefix))
        return compare(condition, view_setting(text.view, condition.key.substr(setting_prefix.size()), false));
    return std::nullopt;
}
