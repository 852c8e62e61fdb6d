#pragma once

#include "application/shell/auto_save_writer.h"
#include "application/shell/auto_saver.h"
#include "application/window/edit_window.h"

class window_list;

// How much a window keeps when it is closed, by the settings "hot_exit" and "remember_open_files".
edit_window::session_data session_mode_for_exit(const SP<settings>& preferences);

// Sees to it that nothing typed is lost. It saves the session of a window list while the editor runs, and agrees to a
// quit only when each unsaved text is in the session file or the user has been asked about it.
class session_keeper
{
public:
    explicit session_keeper(window_list* windows);
    ~session_keeper();

    auto_saver auto_saves;

    // Both may run dialogs. After true the session is saved for the last time, those who wait for documents that it has
    // have been told, and the caller ends the event loop.
    [[nodiscard]] bool can_quit();
    [[nodiscard]] bool can_quit_hot(); // tries to keep unsaved texts whatever "hot_exit" says

    // To be called once windows have come back from a session, before their texts are read in. Takes the long unsaved
    // texts, which would otherwise be missing from the next auto save.
    void texts_restored();

    // To be called before an end about which nobody is asked. All texts, however long, are then in the auto save.
    void save_at_once();

private:
    bool confirm_quit(bool (session_keeper::*secure_texts)());
    bool may_stop_replacing();
    bool save_session_for_hot_exit();
    bool ask_about_texts();
    bool all_windows_agree(const std::function<bool(edit_window&)>& agrees);

    void take_texts_at_once(bool (*is_wanted)(const sheet&));
    void auto_save();
    void auto_save_failed(const std::string& reason);
    void save_session_for_exit(edit_window::session_data mode);
    void report_finished_texts();
    bool save_last_session(edit_window::session_data mode, std::string* reason);

    window_list* const windows;
    auto_save_writer writer{ [this](const std::string& reason) { auto_save_failed(reason); } };
    bool quitting = false;
    bool quit_granted = false;
};
