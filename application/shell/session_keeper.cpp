#include "application/shell/session_keeper.h"

#include "application/sheet/text_sheet.h"
#include "application/shell/session_files.h"
#include "application/shell/window_list.h"
#include "application/window/file_replacer.h"
#include "base/guarded.h"
#include "base/path.h"
#include "px/dialogs.h"
#include "ui/model/notifications.h"
#include "ui/settings/setting_or.h"
#include "zuradev/core/notification_manager.h"
#include "zuradev/ui/text/buffer/text_buffer.h"

namespace
{

edit_window::session_data mode_without_contents(const settings& preferences)
{
    return setting_or(preferences, "remember_open_files", true) ? edit_window::open_files : edit_window::window_only;
}

bool has_oversized_changes(const edit_window* editor)
{
    return std::ranges::any_of(
        editor->get_sheets(), [](const sheet* tab) { return !tab->fits_in_session() && tab->can_close_will_prompt(); });
}

bool has_restored_long_text(const sheet& tab)
{
    const std::wstring* const restored = tab.get_buffer().pendingContents();
    return restored && std::ssize(*restored) > text_sheet::max_session_characters;
}

bool is_any(const sheet&)
{
    return true;
}

std::vector<const TextBuffer*> unsaved_texts(const window_list& windows, bool (*is_wanted)(const sheet&))
{
    std::vector<const TextBuffer*> found;
    for (const edit_window* editor : windows.editors())
        for (const sheet* tab : editor->get_sheets())
            if (tab->has_text_for_session() && is_wanted(*tab))
                found.push_back(&tab->get_buffer());
    return found;
}

} // namespace

edit_window::session_data session_mode_for_exit(const SP<settings>& preferences)
{
    return setting_or(*preferences, "hot_exit", true) ? edit_window::open_files_and_contents
                                                      : mode_without_contents(*preferences);
}

session_keeper::session_keeper(window_list* windows) : auto_saves([this] { auto_save(); }), windows(windows)
{
    // After a kill the last auto save would bring back the text from before the save, or ask about it.
    subscribe_to_notifications(this, "did_write_file", [this](const value&) { auto_saves.auto_save_required_now(); });
}

session_keeper::~session_keeper()
{
    unsubscribe_from_notifications(this);
}

bool session_keeper::can_quit()
{
    return windows->hot_exit_enabled() ? can_quit_hot() : confirm_quit(&session_keeper::ask_about_texts);
}

bool session_keeper::can_quit_hot()
{
    return confirm_quit(&session_keeper::save_session_for_hot_exit);
}

void session_keeper::texts_restored()
{
    take_texts_at_once(has_restored_long_text);
}

void session_keeper::save_at_once()
{
    // After a quit its session has all that is to stay, and while one is being restored the file is still whole.
    if (!auto_saves.suspended && may_use_session_files())
    {
        take_texts_at_once(is_any);
        writer.write(windows->write_session(edit_window::open_files_for_auto_save));
    }
    writer.finish();
}

void session_keeper::take_texts_at_once(bool (*is_wanted)(const sheet&))
{
    (void)writer.take_texts(unsaved_texts(*windows, is_wanted), INT64_MAX);
}

bool session_keeper::confirm_quit(bool (session_keeper::*secure_texts)())
{
    // A signal may ask again while a question is on the screen, and its sender kill the editor before an answer.
    if (quitting)
    {
        save_at_once();
        return quit_granted;
    }

    quitting = true;
    quit_granted = guarded([&] { return may_stop_replacing() && (this->*secure_texts)(); });
    quitting = auto_saves.suspended = quit_granted;
    if (!quit_granted)
        auto_saves.auto_save_required_now();
    return quit_granted;
}

bool session_keeper::may_stop_replacing()
{
    const auto is_replacing = [](const edit_window* editor) { return editor->replacer().is_running(); };
    if (std::ranges::any_of(windows->editors(), is_replacing))
        save_at_once();
    return all_windows_agree([](edit_window& editor) { return editor.replacer().may_be_stopped(); });
}

// A system that is shutting down may kill the editor before anybody answers. So before any question all texts are
// saved, and leave the session files only after the last answer.
bool session_keeper::save_session_for_hot_exit()
{
    if (!may_use_session_files())
        return ask_about_texts();

    edit_window::session_data kept = edit_window::open_files_and_all_contents;
    if (std::ranges::any_of(windows->editors(), has_oversized_changes))
    {
        save_at_once();
        if (!all_windows_agree([](edit_window& editor) { return editor.can_close_oversized_sheets(); }))
            return false;
        kept = edit_window::open_files_and_contents;
    }

    std::string reason;
    if (save_last_session(kept, &reason))
    {
        report_finished_texts();
        return true;
    }
    const std::string text = "Unable to write session file: " + display_path(get_session_path()) + "\n\n" + reason;
    px_show_error(nullptr, text.c_str());
    return ask_about_texts();
}

bool session_keeper::ask_about_texts()
{
    save_at_once();
    const edit_window::session_data mode = mode_without_contents(*windows->services().preferences);
    const bool agreed = all_windows_agree([mode](edit_window& editor) {
        px_acquire_input_focus(editor.get_px_window());
        return editor.can_close(false, mode);
    });
    if (agreed)
        save_session_for_exit(mode);
    return agreed;
}

// Windows may come and go while a question is on the screen.
bool session_keeper::all_windows_agree(const std::function<bool(edit_window&)>& agrees)
{
    std::vector<SP<edit_window::reference>> asked;
    for (;;)
    {
        const std::vector<edit_window*> editors = windows->editors();
        const auto next = std::ranges::find_if(editors, [&](const edit_window* editor) {
            return std::ranges::find(asked, editor->get_reference()) == asked.end();
        });
        if (next == editors.end())
            return true;

        const SP<edit_window> editor = *next;
        asked.push_back(editor->get_reference());
        if (!agrees(*editor))
            return false;
    }
}

void session_keeper::auto_save()
{
    constexpr int64_t enough_for_a_frame = 1'000'000; // characters
    if (!may_use_session_files())
        return;
    const auto fits = [](const sheet& tab) { return tab.fits_in_session(); };
    if (!writer.take_texts(unsaved_texts(*windows, fits), enough_for_a_frame))
        return auto_saves.auto_save_required_now(); // goes on in the next turn of the main loop
    writer.write(windows->write_session(edit_window::open_files_for_auto_save));
}

void session_keeper::auto_save_failed(const std::string& reason)
{
    // A dialog would be in the user's way.
    NotificationManager::instance()->statusMessage(
        "Unable to write session file: " + display_path(get_auto_save_path()) + ": " + reason);
    auto_saves.auto_save_required();
}

// No unsaved text depends on it, so a failure does not stop the quit.
void session_keeper::save_session_for_exit(edit_window::session_data mode)
{
    std::string reason;
    if (!may_use_session_files() || save_last_session(mode, &reason))
        report_finished_texts();
}

// Whoever waits for a text may then delete its file, so this comes when the session has the text.
void session_keeper::report_finished_texts()
{
    for (edit_window* editor : windows->editors())
        editor->run_close_callbacks_of_finished();
}

// A start prefers the auto save. So the session takes its place first, or a kill between two steps would bring back
// the older texts.
bool session_keeper::save_last_session(edit_window::session_data mode, std::string* reason)
{
    writer.finish();
    windows->update_session_settings();
    return write_auto_save(windows->write_session(mode), reason) &&
           move_session_file(get_auto_save_path(), get_session_path(), reason);
}
