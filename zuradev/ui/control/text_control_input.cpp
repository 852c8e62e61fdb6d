#include "zuradev/ui/control/text_control.h"

#include "base/unicode.h"
#include "px/event.h"
#include "ui/control/context_match.h"
#include "ui/model/command.h"
#include "zuradev/core/wide_string.h"
#include "zuradev/ui/commands/clipboard.h"
#include "zuradev/ui/completion/taken_completion.h"
#include "zuradev/ui/control/composition.h"
#include "zuradev/ui/control/context_queries.h"
#include "zuradev/ui/control/text_control_handler.h"
#include "zuradev/ui/control/view_setting.h"
#include "zuradev/ui/text/buffer/text_buffer.h"
#include "zuradev/ui/text/editing/scoped_action.h"
#include "zuradev/ui/text/editing/typing.h"

namespace
{

bool takes_typing(const SP<TextBufferView>& view)
{
    return !view->buffer()->isReadOnly() && !view_setting(view, "command_mode", false);
}

bool is_control_character(wchar_t c)
{
    return c < L' ' && c != L'\t';
}

px_range_t last_range(const SelectionSet* regions)
{
    return regions && !regions->empty() ? px_range_t{ regions->back().begin(), regions->back().end() } : px_range_t{};
}

} // namespace

void zuradev_text_control::input_focus_gained()
{
    // A listener may close the document.
    const SP<control> keep = hold();
    mark_changes_dirty();
    restart_carets();
    view->notifyActivated();
    if (handler_)
        handler_->on_activated();
}

void zuradev_text_control::input_focus_lost()
{
    const SP<control> keep = hold();
    clear_marked_text();
    mark_changes_dirty();
    update_carets();
    hide_auto_complete_window();
    if (handler_)
        handler_->on_deactivated();
}

bool zuradev_text_control::query_context(const context_match* condition)
{
    if (condition->key.starts_with("auto_complete_"))
        open_due_popup();
    if (const std::optional<bool> answer = query_text_context(*this, *condition))
        return *answer;
    return handler_ ? handler_->on_query_context(condition) : control::query_context(condition);
}

bool zuradev_text_control::handle_event(const px_event_t* event)
{
    switch (event->type)
    {
    case px_event_type::mouse_motion: fold_buttons.pointer_moved(event->mouse_motion); return false;
    case px_event_type::character: return type_character(event->character.code_point);
    case px_event_type::get_selection: copySelection(view, px_clipboard_t::selection); return true;
    case px_event_type::set_selection:
        pasteClipboard(view, view->selectionSet(), px_clipboard_t::selection, false, allow_newlines());
        return true;
    default: return false;
    }
}

bool zuradev_text_control::type_character(uint32_t code_point)
{
    const wchar_t typed = wchar_t(code_point);
    const zevur::usubstring text(&typed, &typed + 1);
    const std::string characters = toUtf8(text); // empty for what is no character
    if (!takes_typing(view) || characters.empty() || is_control_character(typed))
        return false;

    // A listener may close the document.
    const SP<control> keep = hold();
    const std::optional<taken_completion> taken = end_completion_for(typed);
    // The label is that of the command that does the same, for repeating, for macros, and for the merging of groups.
    value_map args = { { "characters", characters } };
    if (taken)
        args["completion"] = completion_to_args(*taken);
    {
        const ScopedAction action(make_command_string(view->overwrite ? "overwrite" : "insert", std::move(args)),
                                  buffer(), true);
        if (taken)
            insert_completion(view, *taken);
        (view->overwrite ? overwriteAndDecodeCharacters : insertAndDecodeCharacters)(view, text);
    }
    painter.show_typed_line();
    schedule_completion_for(typed);
    return true;
}

void zuradev_text_control::toggle_overwrite()
{
    view->overwrite = !view->overwrite;
    restart_carets();
    mark_changes_dirty();
}

bool zuradev_text_control::begin_prediction()
{
    if (!takes_typing(view))
        return false;
    buffer()->beginPredicting();
    return true;
}

bool zuradev_text_control::commit_prediction()
{
    buffer()->commitPrediction();
    return true;
}

bool zuradev_text_control::rollback_prediction()
{
    buffer()->rollbackPrediction();
    return true;
}

bool zuradev_text_control::takes_keys()
{
    return !buffer()->isReading();
}

bool zuradev_text_control::has_marked_range()
{
    return marked_regions(view) != nullptr;
}

px_range_t zuradev_text_control::marked_range()
{
    return last_range(marked_regions(view));
}

void zuradev_text_control::insert_marked_text(const char* text, px_range_t selected, px_range_t)
{
    if (takes_typing(view))
        compose(view, fromUtf8(text), { selected.begin, selected.end });
}

void zuradev_text_control::clear_marked_text()
{
    discard_composition(view);
}

px_range_t zuradev_text_control::selected_range()
{
    return last_range(&view->selectionSet());
}

std::string zuradev_text_control::get_substring(px_range_t range)
{
    const std::wstring text = buffer()->substr({ range.begin, range.end });
    return convert_wstring_to_utf8_replacing(text.data(), text.size());
}

void zuradev_text_control::insert_text(const char* text, px_range_t replaced)
{
    replaceCharacters(view, { replaced.begin, replaced.end }, fromUtf8(text));
}

int64_t zuradev_text_control::character_index_for_point(point position)
{
    return window_to_position(position);
}

// The input method puts its window there: below the line, where it hides nothing of it.
rect zuradev_text_control::bounds_for_range(px_range_t range)
{
    const point below = position_to_window(range.begin) + point{ 0, view->lineHeight() };
    return { below.x, below.y, below.x, below.y };
}
