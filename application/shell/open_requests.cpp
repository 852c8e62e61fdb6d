#include "application/shell/open_requests.h"

#include "application/pane/group_area.h"
#include "application/project/project_file.h"
#include "application/sheet/text_sheet.h"
#include "application/shell/window_list.h"
#include "application/window/window_folders.h"
#include "application/window/window_project.h"
#include "base/command_line.h"
#include "base/file.h"
#include "base/log.h"
#include "base/path.h"
#include "px/menu.h"
#include "ui/settings/setting_or.h"
#include "zuradev/ui/text/buffer/text_buffer.h"
#include "zuradev/ui/text/buffer/undo_group.h"

namespace
{

bool is_folder(const std::string& path)
{
    return directory_exists(path.c_str());
}

bool is_project_file(const std::string& path)
{
    return extension(path) == project_extension;
}

bool asks_for_new_window(const command_line& cl)
{
    return cl.new_window_requested ||
           (!cl.add_to_window && (!cl.projects.empty() || std::ranges::any_of(cl.files, is_folder)));
}

bool needs_window(const command_line& cl)
{
    return cl.new_window_requested || !cl.files.empty() || !cl.projects.empty() || !cl.commands.empty();
}

// Null for a folder.
SP<text_sheet> open_path(edit_window& editor, const std::string& path, unsigned flags)
{
    if (!is_folder(path))
        return editor.open_file(path, FileEncoding::Undefined, -1, flags);
    editor.folders().add_folder(path, true);
    return nullptr;
}

// The tabs of one request are in their places at once, however many they are.
class tabs_in_place
{
public:
    explicit tabs_in_place(SP<edit_window> editor) : editor(std::move(editor))
    {
        if (this->editor)
            this->editor->groups().begin_update();
    }
    ~tabs_in_place()
    {
        if (editor)
            editor->groups().end_update();
    }
    tabs_in_place(const tabs_in_place&) = delete;
    tabs_in_place& operator=(const tabs_in_place&) = delete;

private:
    const SP<edit_window> editor;
};

// Whether the user has yet to change what another program has written.
bool has_new_text(const TextBuffer& buffer)
{
    return !buffer.isDirty() && (buffer.isReading() || buffer.lastModifingCommand().command == reloadCommand);
}

void open_entries(edit_window* editor, const std::vector<std::string>& paths,
                  const std::function<void()>& on_file_closed)
{
    const tabs_in_place all(editor);
    for (const std::string& path : paths)
    {
        // A file may really be called "notes:12".
        const unsigned flags = file_exists(path.c_str()) ? 0u : unsigned(ENCODED_POSITION);
        const SP<text_sheet> opened = editor ? open_path(*editor, path, flags) : nullptr;
        if (!on_file_closed)
            continue;
        // Such as git's next message, whose tab may still have the caret of the last one.
        if (opened && flags == 0 && has_new_text(opened->get_buffer()))
            opened->set_row_col(0, 0);
        // A plugin may have closed it at once.
        if (opened && opened->list)
            opened->add_on_close(on_file_closed);
        else
            on_file_closed();
    }
}

void run_commands(const edit_window& editor, const std::vector<std::string>& commands)
{
    for (const std::string& command : commands)
        if (px_menu_delegate* delegate = px_get_menu_delegate(); delegate && !command.empty())
            delegate->run(command.c_str(), editor.get_px_window());
}

// Null when there can be no window.
edit_window* open_project_in_own_window(window_list& windows, const std::string& path)
{
    if (edit_window* showing = windows.find_window_for_project(path))
    {
        px_bring_to_front(showing->get_px_window());
        return showing;
    }
    const SP<edit_window> editor = edit_window::of(windows.new_window(0, ""));
    if (editor)
        editor->project().switch_workspace(path);
    if (!editor || !editor->get_px_window())
        return nullptr;
    px_show_window(editor->get_px_window());
    return editor.get();
}

edit_window* find_window_with_all(const std::vector<std::string>& paths)
{
    const std::vector<window*> all = window::get_windows();
    for (auto each = all.rbegin(); each != all.rend(); ++each)
    {
        edit_window* editor = edit_window::of(*each);
        if (editor && std::ranges::all_of(paths, [&](const std::string& path) { return editor->find_open_file(path); }))
            return editor;
    }
    return nullptr;
}

} // namespace

bool read_command_line_blob(size_t size, const char* data, command_line* out)
{
    if (deserialise_command_line(size, data, out))
        return true;
    log_helper() << "ERROR: invalid command line";
    return false;
}

void open_command_line(window_list& windows, const command_line& cl, const std::function<void()>& on_file_closed)
{
    edit_window* last = edit_window::of(windows.get_last_window());
    if (!last && !needs_window(cl))
        return;

    // A project is open in one window at most.
    edit_window* const showing = cl.projects.empty() ? nullptr : windows.find_window_for_project(cl.projects.back());
    if (showing)
        last = showing;
    const bool is_new = !last || (!showing && asks_for_new_window(cl) && !last->is_empty());
    SP<edit_window> editor = is_new ? edit_window::of(windows.new_window(0, "")) : last;
    if (editor && !cl.projects.empty())
        editor->project().switch_workspace(cl.projects.back());
    // It may have closed during a dialog.
    if (editor && !editor->get_px_window())
        editor.reset();
    open_entries(editor.get(), cl.files, on_file_closed);
    if (!editor)
        return;

    if (is_new)
        px_show_window(editor->get_px_window());
    else if (!cl.background)
        px_bring_to_front(editor->get_px_window());
    run_commands(*editor, cl.commands);
}

void open_documents(window_list& windows, std::vector<std::string> paths)
{
    const bool use_new_window = setting_or(*windows.services().preferences, "open_files_in_new_window", true);
    edit_window* target = use_new_window ? nullptr : edit_window::of(windows.get_last_window());

    for (const std::string& path : paths)
        if (is_project_file(path))
            target = open_project_in_own_window(windows, path);
    std::erase_if(paths, is_project_file);

    if (edit_window* showing = find_window_with_all(paths))
    {
        if (!paths.empty())
            open_path(*showing, paths.front(), 0);
        px_bring_to_front(showing->get_px_window());
        return;
    }

    if (!target)
        target = windows.show_new_window();
    if (!target)
        return;
    const tabs_in_place all(target);
    for (const std::string& path : paths)
        open_path(*target, path, 0);
}
