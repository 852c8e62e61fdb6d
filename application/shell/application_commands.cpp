#include "application/shell/application_commands.h"

#include "application/sheet/file_types.h"
#include "application/shell/about_window.h"
#include "application/shell/window_list.h"
#include "base/app_paths.h"
#include "base/file.h"
#include "base/path.h"
#include "px/system_services.h"
#include "ui/control/target_command.h"
#include "ui/settings/settings_loader.h"
#include "ui/settings/value_conversion.h"
#include "ui/settings/virtual_directory.h"
#include "zuradev/ui/text/snippet/snippet_variables.h"

#include <optional>

namespace
{

// Opens the entry "index" of a history. A menu has a fixed row of these, and shows as many as there are entries.
class open_recent_command final : public command
{
public:
    open_recent_command(const char* name, const history_list& history, std::function<void(std::string)> open)
        : name_(name), history(history), open(std::move(open))
    {}

    const char* name() const override { return name_; }
    const char* description(const value& args, string_buffer* buffer) override
    {
        buffer->clear();
        if (const std::string* path = entry(args))
            buffer->append(display_path(*path));
        return buffer->c_str();
    }
    void run(const value& args) override
    {
        if (const std::string* path = entry(args))
            open(*path);
    }
    bool is_visible(const value& args) override { return command::is_visible(args) && entry(args); }

private:
    const std::string* entry(const value& args) const
    {
        int64_t index = -1;
        get_child(args, "index", &index);
        return index >= 0 && size_t(index) < history.size() ? &history[size_t(index)] : nullptr;
    }

    const char* const name_;
    const history_list& history;
    const std::function<void(std::string)> open;
};

void open_in_new_window(window_list& windows, const std::vector<std::string>& paths)
{
    if (edit_window* editor = paths.empty() ? nullptr : windows.show_new_window())
        for (const std::string& path : paths)
            editor->open_file(path, FileEncoding::Undefined, -1, 0);
}

void prompt_open_file(window_list& windows, const value&)
{
    open_in_new_window(windows, ask_for_files(nullptr));
}

void prompt_open_folder(window_list& windows, const value&)
{
    std::vector<std::string> paths;
    px_show_select_folder_dialog(nullptr, get_virtual_current_directory(), true, &paths);
    for (const std::string& path : paths)
        windows.open_folder(path);
}

void prompt_open(window_list& windows, const value&)
{
    const std::vector<std::string> paths = ask_for_files(nullptr, px_open_folders_too);
    if (paths.empty())
        return;

    const bool has_folder = std::ranges::any_of(paths, [](const auto& path) { return directory_exists(path.c_str()); });
    edit_window* editor = has_folder ? nullptr : edit_window::of(windows.get_active_window());
    if (!editor)
        editor = windows.show_new_window();
    if (!editor)
        return;
    for (const std::string& path : paths)
        editor->open_file_or_folder(path, EXPAND_FOLDER);
}

std::string file_argument(const value& args)
{
    std::string file;
    get_child(args, "file", &file);
    return expand_packages_variable(file);
}

bool names_file(window_list&, const value& args)
{
    return !file_argument(args).empty();
}

void open_file(window_list& windows, const value& args)
{
    if (names_file(windows, args))
        open_in_new_window(windows, { file_argument(args) });
}

void new_file(window_list& windows, const value&)
{
    if (window* made = windows.new_window(0, ""))
    {
        edit_window::of(made)->new_file("");
        px_show_window(made->px_window());
    }
}

void show_about(window_list& windows, const value&)
{
    show_about_window(windows.get_last_window(), windows.get_theme(), windows.get_bindings());
}

struct user_setting
{
    static std::optional<user_setting> from(const value& args)
    {
        user_setting found;
        if (get_child(args, "file", &found.file) && get_child(args, "setting", &found.key) &&
            get_child(args, "value", &found.wanted))
            return found;
        return std::nullopt;
    }

    std::string file;
    std::string key;
    value wanted;
};

void set_user_setting(window_list& windows, const value& args)
{
    const auto setting = user_setting::from(args);
    if (!setting)
        return;

    settings_loader* loader = windows.services().loader;
    const SP<settings> layer = loader->load_mutable_settings(setting->file.c_str());
    layer->values[setting->key] = setting->wanted;
    loader->flush_mutable_settings(setting->file.c_str());
    layer->notify_change();
}

bool user_setting_holds(window_list& windows, const value& args)
{
    const auto setting = user_setting::from(args);
    if (!setting)
        return false;
    const value* present = windows.services().loader->load_settings(setting->file.c_str())->find(setting->key);
    return present && *present == setting->wanted;
}

void open_url(window_list&, const value& args)
{
    if (std::string url; get_child(args, "url", &url) && !url.empty())
        px_open_url(url.c_str());
}

constexpr target_command<window_list>::row table[] = {
    { .name = "prompt_open_file", .run = prompt_open_file, .caption = "Open File" },
    { .name = "prompt_open_folder", .run = prompt_open_folder, .caption = "Open Folder" },
    { .name = "prompt_open", .run = prompt_open, .caption = "Open" },
    { "prompt_open_project", [](window_list& windows, const value&) { windows.prompt_open_project(); } },
    { "clear_recent_projects", [](window_list& windows, const value&) { windows.clear_recent_projects(); } },
    { "open_file", open_file, names_file },
    { "new_file", new_file },
    { "new_window", [](window_list& windows, const value&) { windows.show_new_window(); } },
    { "show_about_window", show_about },
    { .name = "exit", .run = [](window_list& windows, const value&) { windows.quit(); }, .caption = "Quit" },
    { .name = "hot_exit",
      .run = [](window_list& windows, const value&) { windows.hot_quit(); },
      .caption = "Hot Quit" },
    { .name = "set_user_setting", .run = set_user_setting, .is_checked = user_setting_holds },
    { "open_url", open_url },
};

} // namespace

void create_application_commands(window_list& windows, command_list* commands)
{
    add_commands(windows, table, commands);
    commands->push_back(std::make_unique<open_recent_command>(
        "open_recent_folder", windows.recent_folders(), [&windows](std::string path) { windows.open_folder(path); }));
    commands->push_back(
        std::make_unique<open_recent_command>("open_recent_project", windows.workspaces().recent(),
                                              [&windows](std::string path) { windows.open_project(path); }));
}

std::string expand_packages_variable(const_substring text)
{
    return expandVariablesOrKeep(text, { { "packages", get_packages_path() } });
}
