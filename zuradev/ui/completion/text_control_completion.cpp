#include "px/main_queue.h"
#include "ui/model/command.h"
#include "zuradev/core/wide_string.h"
#include "zuradev/ui/completion/auto_complete_handler.h"
#include "zuradev/ui/completion/automatic_popup.h"
#include "zuradev/ui/completion/completion_flags.h"
#include "zuradev/ui/completion/taken_completion.h"
#include "zuradev/ui/control/text_control.h"
#include "zuradev/ui/text/buffer/text_buffer.h"
#include "zuradev/ui/text/editing/scoped_action.h"
#include "zuradev/ui/text/editing/typing.h"
#include "zuradev/ui/text/view/text_buffer_view.h"

namespace
{

using outcome = auto_complete_handler::outcome;

// The control has the handler from the start, so that a plugin which is asked for completions cannot begin another.
outcome start_completion(zuradev_text_control* control, const std::string& command, int index, unsigned flags)
{
    const SP<zuradev_text_control> held(control);
    const auto started = control->auto_complete = std::make_shared<auto_complete_handler>(control);
    const outcome result = started->init(command, index, flags);
    if (result != outcome::popup_shown && control->auto_complete == started)
        control->hide_auto_complete_window();
    return result;
}

// From these arguments the command goes on to the next completion.
std::string best_completion_command(const_substring default_text, int index, unsigned flags)
{
    value_map args = { { "default", default_text }, { "exact", bool(flags & completion_flag::exact) } };
    if (index >= 0)
        args["index"] = index;
    return make_command_string("insert_best_completion", std::move(args));
}

// As a step of its own, like typing.
void type_instead(zuradev_text_control* control, std::string_view text)
{
    if (!control->allow_newlines())
        text = text.substr(0, text.find('\n'));
    const std::wstring typed = fromUtf8(text);
    if (typed.empty())
        return;

    control->buffer()->sealUndoGroup();
    const ScopedAction action(make_command_string("insert", value_map{ { "characters", std::string(text) } }),
                              control->buffer(), true);
    insertAndDecodeCharacters(control->view, typed);
}

} // namespace

void zuradev_text_control::show_auto_complete_window(unsigned flags)
{
    if (!auto_complete)
        start_completion(this, "", -1, flags);
}

void zuradev_text_control::hide_auto_complete_window()
{
    if (const auto ending = std::exchange(auto_complete, nullptr))
        ending->hide_auto_complete_window();
}

void zuradev_text_control::trigger_auto_complete(uint32_t change_count)
{
    if (buffer()->editCount() == change_count && has_input_focus())
        show_auto_complete_window(completion_flag::disable_auto_insert);
}

void zuradev_text_control::commit_completion()
{
    if (const auto taken = take_completion())
        insert_completion(view, *taken);
}

std::optional<taken_completion> zuradev_text_control::take_completion()
{
    const auto ending = std::exchange(auto_complete, nullptr);
    return ending ? ending->take_completion(true, -1) : std::nullopt;
}

void zuradev_text_control::insert_best_completion(const_substring default_text, int index, unsigned flags)
{
    if (auto_complete)
        commit_completion();
    else if (start_completion(this, best_completion_command(default_text, index, flags), index, flags) ==
             outcome::nothing_done)
        type_instead(this, default_text.view());
}

void zuradev_text_control::prev_completion()
{
    if (auto_complete)
        auto_complete->prev_completion();
}

void zuradev_text_control::next_completion()
{
    if (auto_complete)
        auto_complete->next_completion();
}

bool zuradev_text_control::is_auto_complete_first_row_selected() const
{
    return auto_complete && auto_complete->is_first_row_selected();
}

bool zuradev_text_control::is_auto_complete_last_row_selected() const
{
    return auto_complete && auto_complete->is_last_row_selected();
}

void zuradev_text_control::maybe_cancel_auto_complete()
{
    if (auto_complete && !auto_complete->maybe_cancel_auto_complete())
        hide_auto_complete_window();
}

void zuradev_text_control::update_auto_complete_window_position()
{
    if (auto_complete && !auto_complete->update_auto_complete_window_position())
        hide_auto_complete_window();
}

std::optional<taken_completion> zuradev_text_control::end_completion_for(wchar_t typed)
{
    if (!auto_complete || !ends_completion(view, typed))
        return std::nullopt;
    if (!auto_complete->disable_auto_insert)
        return take_completion();
    hide_auto_complete_window();
    return std::nullopt;
}

void zuradev_text_control::schedule_completion_for(wchar_t typed)
{
    const std::optional<int> delay = auto_complete ? std::nullopt : automatic_popup_delay(view, typed);
    if (!delay)
        return;
    popup_due = { buffer()->editCount(), view->selectionSet().back().b };
    const auto trigger = [held = SP<zuradev_text_control>(this), due = popup_due] {
        if (held->popup_due == due)
            held->open_due_popup();
    };
    px_set_timeout(trigger, *delay);
}

void zuradev_text_control::open_due_popup()
{
    const auto due = std::exchange(popup_due, std::nullopt);
    if (due && !view->selectionSet().empty() && view->selectionSet().back().b == due->caret)
        trigger_auto_complete(due->change_count);
}
