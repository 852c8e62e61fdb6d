#include "application/shell/window_list.h"

#include "application/plugins/plugin_loader.h"
#include "application/project/project_file.h"
#include "application/shell/application_commands.h"
#include "application/shell/open_requests.h"
#include "application/shell/update_check.h"
#include "application/window/window_folders.h"
#include "application/window/window_project.h"
#include "base/build_info.h"
#include "base/command_line.h"
#include "base/log.h"
#include "base/path.h"
#include "px/dialogs.h"
#include "ui/input/input_automata.h"
#include "ui/input/pointer_automata.h"
#include "ui/model/command.h"
#include "ui/settings/setting_or.h"
#include "ui/settings/virtual_directory.h"

namespace
{

constexpr int default_width = 640;
constexpr int default_height = 480;
constexpr int least_extent = 16;

// From this many device pixels across, the graphics card shows a frame sooner.
constexpr double wide_screen_pixels = 2880.0;

double new_window_extent(const settings& session, const char* key, int fallback)
{
    const int extent = setting_or(session, key, fallback);
    return extent >= least_extent ? extent : fallback;
}

bool wants_gpu_buffer(const settings& preferences)
{
    const auto choice = setting_or<std::string>(preferences, "gpu_window_buffer");
    if (choice != "auto")
        return choice == "true" || setting_or(preferences, "gpu_window_buffer", false);

    return std::ranges::any_of(px_screen_geometry(), [](const px_screen_t& screen) {
        return screen.frame.width() * screen.scale_factor >= wide_screen_pixels;
    });
}

// A process that waits for the files of its request. It must not wait for good when one of them is never reported.
class waiting_sender
{
public:
    waiting_sender(void (*on_file_closed)(void*), void* argument, size_t files)
        : on_file_closed(on_file_closed), argument(argument), unreported(files)
    {}
    waiting_sender(const waiting_sender&) = delete;
    ~waiting_sender()
    {
        if (unreported > 0)
            px_hang_up(argument);
    }

    void report_closed_file()
    {
        unreported--;
        on_file_closed(argument);
    }

private:
    void (*const on_file_closed)(void*);
    void* const argument;
    size_t unreported;
};

} // namespace

window_list::window_list(px_file_system* file_system, catalogue* packages, settings_loader* loader,
                         plugin_loader* plugins, SP<settings> global_settings, SP<settings> session_settings,
                         const binding_map* bindings, const pointer_binding_map* pointer_bindings, const theme* look)
    : services_{ this, file_system, packages, loader, plugins, std::move(global_settings) }, plugins(plugins),
      session_settings(std::move(session_settings)), bindings(bindings), pointer_bindings(pointer_bindings), look(look)
{
    create_application_commands(*this, &commands);
}

window_list::~window_list()
{
    for (window* each : windows)
        each->set_handler(nullptr);
}

void window_list::set_theme(const theme* new_look)
{
    look = new_look;
    for (window* each : window::get_windows())
        each->set_theme(look);
}

window* window_list::new_window(int id, const_substring project_file_name)
{
    update_session_settings();
    const bool use_gpu = wants_gpu_buffer(*services_.preferences);
    if (use_gpu)
        log_helper() << "using gpu buffer for window";

    const auto editor = make_sp<edit_window>(this, id ? id : ++last_window_id, project_file_name.str(),
                                             services_.file_system, services_.packages, services_.loader,
                                             services_.plugins, services_.preferences, session_settings);
    window* made = window::create(new_window_extent(*session_settings, "new_window_width", default_width),
                                  new_window_extent(*session_settings, "new_window_height", default_height),
                                  product_name, use_gpu ? px_window_opengl : 0, editor, look);
    if (!made)
    {
        log_helper() << "Unable to create window";
        return nullptr;
    }

    made->set_handler(this);
    made->get_input_automata()->set_binding_map(bindings);
    made->get_pointer_automata()->set_binding_map(pointer_bindings);
    windows.push_back(made);
    editor->new_transient_file("");
    return made;
}

edit_window* window_list::show_new_window()
{
    window* made = new_window(0, "");
    if (made)
        px_show_window(made->px_window());
    return edit_window::of(made);
}

std::vector<edit_window*> window_list::editors() const
{
    std::vector<edit_window*> roots;
    for (window* each : windows)
        roots.push_back(edit_window::of(each));
    return roots;
}

window* window_list::find_window(px_window_t* native) const
{
    const auto found = std::ranges::find(windows, native, &window::px_window);
    return found != windows.end() ? *found : nullptr;
}

edit_window* window_list::find_window_for_project(const std::string& project_path) const
{
    for (edit_window* editor : editors())
        if (workspaces_.leads_to(project_path, editor->project_file_name()))
            return editor;
    return nullptr;
}

window* window_list::get_last_window() const
{
    const std::vector<window*> all = window::get_windows();
    const auto found = std::find_if(all.rbegin(), all.rend(), [this](window* each) { return contains(each); });
    return found != all.rend() ? *found : nullptr;
}

window* window_list::get_active_window() const
{
    const std::vector<window*> all = window::get_windows();
    const auto found = std::find_if(all.rbegin(), all.rend(), [this](window* each) {
        return contains(each) && px_is_window_on_current_desktop_space(each->px_window());
    });
    return found != all.rend() ? *found : nullptr;
}

bool window_list::contains(const window* candidate) const
{
    return std::ranges::find(windows, candidate) != windows.end();
}

void window_list::update_window_titles()
{
    for (edit_window* editor : editors())
        editor->update_title();
}

bool window_list::can_close(window* closing)
{
    if (windows.size() == 1)
    {
        quit();
        return false;
    }
    const SP<edit_window> editor = edit_window::of(closing);
    editor->update_session_settings(session_settings);
    return editor->can_close(hot_exit_enabled(), session_mode_for_exit(services_.preferences));
}

void window_list::on_close(window* closing)
{
    // The last one gets here only when two were asked in the same turn of the loop. It cannot stay, so a session
    // without it would be the end of its texts.
    if (windows.size() == 1)
    {
        (void)keeper.can_quit_hot();
        px_exit_event_loop();
    }
    std::erase(windows, closing);
    // Its texts are in its workspace now, and must not come back from the session too.
    auto_save_required_now();
}

command* window_list::find_command(const_substring name)
{
    for (const auto& candidate : commands)
        if (candidate->name() == name)
            return candidate.get();
    return plugins ? plugins->find_application_command(name) : nullptr;
}

void window_list::window_focused()
{
    maybe_check_for_update();
}

void window_list::handle_command_line(const command_line& cl, void (*on_file_closed)(void*), void* argument)
{
    if (!on_file_closed)
        return open_command_line(*this, cl, nullptr);
    const auto sender = std::make_shared<waiting_sender>(on_file_closed, argument, cl.files.size());
    open_command_line(*this, cl, [sender] { sender->report_closed_file(); });
}

void window_list::handle_command_line_blob(size_t size, const char* data, void (*on_file_closed)(void*), void* argument)
{
    if (command_line received; read_command_line_blob(size, data, &received))
        handle_command_line(received, on_file_closed, argument);
}

void window_list::open_files(const std::vector<const char*>& paths)
{
    open_documents(*this, { paths.begin(), paths.end() });
}

void window_list::new_file()
{
    if (edit_window* editor = edit_window::of(get_active_window()))
        editor->new_transient_file("");
    else
        show_new_window();
}

void window_list::open_folder(const_substring path)
{
    folder_history.commit_entry(path.str());
    if (edit_window* editor = show_new_window())
        editor->folders().add_folder(path, true);
}

void window_list::open_project(const std::string& path)
{
    if (const edit_window* showing = find_window_for_project(path))
        return px_bring_to_front(showing->get_px_window());

    SP<edit_window> editor = edit_window::of(get_last_window());
    if (!editor || !editor->is_empty())
        editor = edit_window::of(new_window(0, ""));
    if (!editor)
        return;
    editor->project().switch_workspace(path);
    if (px_window_t* native = editor->get_px_window())
        px_show_window(native);
}

void window_list::prompt_open_project()
{
    std::vector<std::string> paths;
    px_show_open_dialog(nullptr, { { project_type_name, { project_extension } } }, get_virtual_current_directory(), 0,
                        &paths);
    if (paths.size() != 1)
        return;
    const std::string& path = paths.front();
    open_project(extension(path) == workspace_extension ? with_extension(path, project_extension) : path);
}

bool window_list::hot_exit_enabled() const
{
    return setting_or(*services_.preferences, "hot_exit", true);
}

void window_list::quit()
{
    if (keeper.can_quit())
        px_exit_event_loop();
}

void window_list::hot_quit()
{
    if (keeper.can_quit_hot())
        px_exit_event_loop();
}
