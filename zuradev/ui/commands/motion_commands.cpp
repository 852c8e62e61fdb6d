#include "ui/model/command.h"
#include "zuradev/ui/commands/zuradev_text_commands.h"
#include "zuradev/ui/control/text_control.h"
#include "zuradev/ui/control/view_setting.h"
#include "zuradev/ui/text/buffer/text_buffer.h"
#include "zuradev/ui/text/editing/horizontal_motion.h"
#include "zuradev/ui/text/editing/scoped_action.h"
#include "zuradev/ui/text/editing/selection_expansion.h"
#include "zuradev/ui/text/editing/selection_operations.h"
#include "zuradev/ui/text/editing/vertical_motion.h"
#include "zuradev/ui/text/editing/word_classes.h"

namespace
{

// What one value of an argument such as "by" stands for.
template <class Meaning>
struct choice
{
    std::string_view word;
    Meaning meaning;
};

// Null, or 0, for a missing argument and for an unknown word.
template <class Meaning, size_t count>
Meaning chosen(const choice<Meaning> (&choices)[count], const command_call& call, const char* key)
{
    const auto found = std::ranges::find(choices, call.arg(key, const_substring()).view(), &choice<Meaning>::word);
    return found == std::end(choices) ? Meaning() : found->meaning;
}

// "move"

constexpr choice<unsigned> stops[] = {
    { "word_begin", CLASS_WORD_START },         { "word_end", CLASS_WORD_END },
    { "punct_begin", CLASS_PUNCTUATION_START }, { "punct_end", CLASS_PUNCTUATION_END },
    { "sub_word_begin", CLASS_SUB_WORD_START }, { "sub_word_end", CLASS_SUB_WORD_END },
    { "line_begin", CLASS_LINE_START },         { "line_end", CLASS_LINE_END },
    { "empty_line", CLASS_EMPTY_LINE },
};

void move_by_stops(const command_call& call, bool forward, bool extend)
{
    unsigned mask = 0;
    for (const auto& [key, point_class] : stops)
        if (call.arg(key.data(), false))
            mask |= point_class;

    if (const auto separators = call.arg<std::wstring>("separators"))
        shiftSelectionRegionsByStopsWithSeparators(call.view, forward, extend, mask, *separators);
    else
        shiftSelectionRegionsByStops(call.view, forward, extend, mask);
}

void move_by_lines(const command_call& call, bool forward, bool extend)
{
    shiftSelectionRegionsVertically(call.view, forward, extend,
                                    view_setting(call.view, "move_to_limit_on_up_down", false));
}

void move_by_whole_lines(const command_call& call, bool forward, bool)
{
    expandByWholeLines(call.view, forward);
}

template <auto shift>
void move_by(const command_call& call, bool forward, bool extend)
{
    shift(call.view, forward, extend);
}

constexpr choice<void (*)(const command_call&, bool forward, bool extend)> units[] = {
    { "characters", move_by<shiftSelectionRegions> },
    { "stops", move_by_stops },
    { "words", move_by<shiftSelectionRegionsByWords> },
    { "wordends", move_by<shiftSelectionRegionsByWordEnds> },
    { "word_ends", move_by<shiftSelectionRegionsByWordEnds> },
    { "wordboundaries", move_by<shiftSelectionRegionsByWordBoundaries> },
    { "word_boundaries", move_by<shiftSelectionRegionsByWordBoundaries> },
    { "subwords", move_by<shiftSelectionRegionsBySubWords> },
    { "subword_ends", move_by<shiftSelectionRegionsBySubWordEnds> },
    { "subword_boundaries", move_by<shiftSelectionRegionsBySubWordBoundaries> },
    { "line_boundaries", move_by<shiftSelectionRegionsByLineBoundaries> },
    { "lines", move_by_lines },
    { "wholelines", move_by_whole_lines },
    { "pages", move_by<shiftSelectionRegionsByPages> },
};

// The completion popup takes the step for as long as it has a row in that direction.
bool move_in_popup(zuradev_text_control& control, bool forward)
{
    control.open_due_popup();
    if (!control.auto_complete ||
        (forward ? control.is_auto_complete_last_row_selected() : control.is_auto_complete_first_row_selected()))
        return false;
    forward ? control.next_completion() : control.prev_completion();
    return true;
}

void move_command(const command_call& call)
{
    const auto move = chosen(units, call, "by");
    const auto forward = call.arg<bool>("forward");
    if (!move || !forward || (move == move_by_lines && move_in_popup(*call.control, *forward)))
        return;
    const ScopedAction action(make_command_string("move", call.args), call.view->buffer(), true);
    move(call, *forward, call.arg("extend", false));
}

// A field whose caret can go no further up or down leaves the key to the list that it belongs to.
bool can_move(const command_call& call)
{
    const auto move = chosen(units, call, "by");
    const auto forward = call.arg<bool>("forward");
    if (!move || !forward)
        return false;
    return move != move_by_lines || call.control->auto_complete || !view_setting(call.view, "is_widget", false) ||
           canShiftSelectionRegionsVertically(call.view, *forward, false);
}

// "move_to"

template <auto shift>
void move_to(const command_call& call, bool extend)
{
    shift(call.view, extend);
}

void move_to_brackets(const command_call& call, bool extend)
{
    shiftSelectionRegionsToBrackets(call.view, extend, call.arg("force_outer", false));
}

constexpr choice<void (*)(const command_call&, bool extend)> places[] = {
    { "bol", move_to<shiftSelectionRegionsToBeginningOfVirtualLine> },
    { "hardbol", move_to<shiftSelectionRegionsToBeginningOfHardLine> },
    { "eol", move_to<shiftSelectionRegionsToEndOfVirtualLine> },
    { "hardeol", move_to<shiftSelectionRegionsToEndOfHardLine> },
    { "bof", move_to<shiftSelectionRegionsToBof> },
    { "eof", move_to<shiftSelectionRegionsToEof> },
    { "brackets", move_to_brackets },
};

void move_to_command(const command_call& call)
{
    if (const auto move = chosen(places, call, "to"))
        move(call, call.arg("extend", false));
}

// "expand_selection"

constexpr choice<unsigned> bracket_kinds[] = {
    { "(", Parentheses }, { ")", Parentheses }, { "[", SquareBrackets }, { "]", SquareBrackets },
    { "{", Braces },      { "}", Braces },      { "<", AngleBrackets },  { ">", AngleBrackets },
};

void expand_to_brackets(const command_call& call)
{
    const unsigned kind = chosen(bracket_kinds, call, "brackets");
    expandSelectionToBrackets(call.view, kind ? kind : call.buffer().options.bracketMask);
}

constexpr choice<void (*)(const command_call&)> expansions[] = {
    { "line", on_view<expandSelectionToEntireHardLine> },
    { "line_without_eol", on_view<expandSelectionToHardLine> },
    { "word", on_view<expandSelectionToWord> },
    { "scope", on_view<expandSelectionToScope> },
    { "brackets", expand_to_brackets },
    { "tag", on_view<expandSelectionToTag> },
    { "indentation", on_view<expandSelectionToIndentation> },
};

void expand_selection_command(const command_call& call)
{
    if (const auto expand = chosen(expansions, call, "to"))
        expand(call);
}

void scroll_lines_command(const command_call& call)
{
    if (call.args.is_map())
        scrollView(call.view, call.arg("amount", 0.0f), 0, false, true);
}

void select_lines_command(const command_call& call)
{
    if (call.args.is_map())
        addSelectionRegionsVertically(call.view, call.arg("forward", true));
}

constexpr command_row rows[] = {
    // It opens the group itself, unless the completion popup takes the step: a macro is not to hold that.
    { .name = "move", .run = move_command, .undo = undo_group::none, .is_enabled = can_move },
    { "move_to", move_to_command },
    { "scroll_lines", scroll_lines_command },

    { "select_all", on_view<selectAll> },
    { "select_lines", select_lines_command },
    { "expand_selection", expand_selection_command, undo_group::closed },
    { "split_selection_into_lines", on_view<splitSelectionIntoLines> },
    { "single_selection", on_view<singleSelection> },
};

} // namespace

constinit const command_table motion_commands = rows;
