// What a window list keeps of its windows: for the next run, for new windows, and for those that have been destroyed.
#include "application/shell/window_list.h"
#include "px/main_queue.h"
#include "px/system_services.h"
#include "px/window.h"
#include "ui/settings/value_conversion.h"

namespace
{

// There are panels to find room for, and a huge screen is better shared.
constexpr double first_window_share = 0.75;
constexpr point largest_first_window = { 1280, 860 };

value_map settings_without_session()
{
    const rect room = px_work_area();
    const auto extent = [](double available, double largest) {
        return std::min(std::floor(available * first_window_share), largest);
    };
    return { { "new_window_width", extent(room.width(), largest_first_window.x) },
             { "new_window_height", extent(room.height(), largest_first_window.y) } };
}

// Where the entry of a window has what is known of its project's files.
constexpr std::pair<const char*, std::string known_workspace::*> known_workspace_keys[] = {
    { "workspace_version", &known_workspace::versions },
    { "workspace_folder", &known_workspace::folder },
    { "workspace_folder_id", &known_workspace::folder_id },
};

value write_window(window* written, edit_window::session_data mode)
{
    edit_window* editor = edit_window::of(written);
    value_map entry = { { "position", px_serialise_window_position(written->px_window()) },
                        { "window_id", editor->id() } };
    if (mode != edit_window::window_only)
        entry["workspace_name"] = editor->project_file_name();
    const known_workspace known = editor->services().windows->workspaces().known(editor->project_file_name());
    for (const auto& [key, member] : known_workspace_keys)
        if (!(known.*member).empty())
            entry[key] = known.*member;
    editor->write_session(&entry, mode);
    return entry;
}

} // namespace

value window_list::write_session(edit_window::session_data mode) const
{
    value_array entries = mode == edit_window::window_only ? value_array() : coming_back;
    // The one that was used last is also the last to come back, and has the keys then.
    for (window* each : window::get_windows())
        if (contains(each) && (mode != edit_window::window_only || each == get_last_window()))
            entries.push_back(write_window(each, mode));

    value_map session = { { "last_window_id", last_window_id },
                          { "settings", session_settings->values },
                          { "workspaces", to_value(workspaces_) },
                          { "folder_history", to_value(folder_history) } };
    session["windows"] = std::move(entries);
    return session;
}

bool window_list::restore_session(const value& auto_save_session, const value& session)
{
    const value& used = auto_save_session.is_null() ? session : auto_save_session;
    const value_array* entries = nullptr;
    if (!from_value(used, &entries))
    {
        read_own_state(used);
        get_child(used, "windows", &entries);
    }
    if (!windows.empty() || !entries)
        return false;

    // A window may show an error meanwhile, and half a session must not take the place of the whole.
    keeper.auto_saves.suspended = true;
    for (const value& entry : *entries)
        if (entry.is_map())
            restore_window(entry.as_map());
    keeper.auto_saves.suspended = false;
    keeper.texts_restored();
    return !windows.empty();
}

void window_list::read_own_state(const value& session)
{
    get_child(session, "last_window_id", &last_window_id);
    get_child(session, "workspaces", &workspaces_);
    get_child(session, "folder_history", &folder_history);
    session_settings->values = settings_without_session();
    get_child(session, "settings", &session_settings->values);
}

void window_list::restore_window(const value_map& entry)
{
    int id = 0;
    std::string project_file_name;
    known_workspace known;
    get_child(entry, "window_id", &id);
    get_child(entry, "workspace_name", &project_file_name);
    for (const auto& [key, member] : known_workspace_keys)
        get_child(entry, key, &(known.*member));
    workspaces_.set_known(project_file_name, known);
    window* restored = new_window(id, project_file_name);
    if (!restored)
        return;

    edit_window::of(restored)->read_session(entry);
    if (std::string position; get_child(entry, "position", &position))
        px_deserialise_window_position(restored->px_window(), position.c_str());
    px_show_window(restored->px_window());
}

void window_list::update_session_settings()
{
    if (edit_window* editor = edit_window::of(get_last_window()))
        editor->update_session_settings(session_settings);
}

// Nobody was asked about its texts.
void window_list::on_destroyed(window* lost)
{
    coming_back.push_back(write_window(lost, edit_window::open_files_and_all_contents));
    edit_window::of(lost)->run_close_callbacks_of_finished();
    std::erase(windows, lost);
    const auto restore = [] {
        if (g_window_list)
            g_window_list->bring_back_windows();
    };
    px_set_timeout(restore, 0);
    auto_save_required_now();
}

// One after the other, since a window may show an error, and a session that is written meanwhile must have the rest.
void window_list::bring_back_windows()
{
    while (!coming_back.empty())
    {
        const value entry = std::move(coming_back.front());
        coming_back.erase(coming_back.begin());
        restore_window(entry.as_map());
    }
    keeper.texts_restored();
}
