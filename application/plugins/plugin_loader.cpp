#include "application/plugins/plugin_loader.h"

#include "application/plugins/console_line.h"
#include "application/plugins/plugin_api.h"
#include "application/plugins/plugin_handler.h"
#include "application/plugins/python_command.h"
#include "application/plugins/python_runtime.h"
#include "application/window/edit_window.h"
#include "px/application.h"
#include "zuradev/ui/text/files/package_files.h"
#include "zuradev/ui/text/files/wide_path.h"

plugin_loader* g_plugin_loader = nullptr;

namespace
{

constexpr int slashes_in_plugin_path = 2; // "Packages/User/name.py"
constexpr int busy_retry_ms = 100;

void pass_plugin_file(const char* function, const std::wstring& path)
{
    if (std::ranges::count(path, L'/') <= slashes_in_plugin_path)
        enter_python([&] { support_function(function)(toNativePath(path)); });
}

// The module path names an egg by its file's name; "corvane_plugin" finds it through sys.zippath.
void add_egg(const std::wstring& path)
{
    enter_python([&] {
        const bp::object sys = adopt(PyImport_ImportModule("sys"));
        const std::wstring name = zevur::leaf_name(path).str();
        sys.attr("zippath")[name] = toNativePath(zevur::branch_path(path).str());
        sys.attr("path").attr("append")(name);
    });
}

// The argument is a View or a Window, or there is none.
template <class... Argument>
void create_python_commands(const char* factory, command_list* out, const Argument&... argument)
{
    const bp::list objects(support_function(factory)(argument...));
    for (bp::ssize_t i = 0; i < bp::len(objects); ++i)
        out->push_back(std::make_unique<python_command>(objects[i]));
}

} // namespace

plugin_loader::plugin_loader()
{
    g_plugin_loader = this;
    g_make_text_control_handler = [](zuradev_text_control* owner) -> std::unique_ptr<zuradev_text_control::handler> {
        return std::make_unique<plugin_handler>(g_plugin_loader, owner);
    };
}

plugin_loader::~plugin_loader()
{
    // Those that only a timer still holds.
    while (!text_controls.empty())
        text_controls.back()->assign_handler(nullptr);
    application_commands.clear();
    g_make_text_control_handler = nullptr;
    g_plugin_loader = nullptr;
}

void plugin_loader::init(settings_loader* loader)
{
    const scope_set_current_directory beside_the_program;
    enter_python([&] {
        init_plugin_api(loader);
        adopt(PyImport_ImportModule("corvane_plugin"));
    });
    for (const std::wstring& path : findPackageFiles(L"*.egg"))
        add_egg(path);
    for (const std::wstring& path : findPackageFiles(L"*.py"))
        reload_plugin(path);
    watch = watchFiles(L"Packages/*.py", zevur::FileManager::AnyReason, plugin_file_changed, this);
    recreate_commands();
}

void plugin_loader::reload_plugin(const std::wstring& path)
{
    pass_plugin_file("reload_plugin", path);
}

void plugin_loader::unload_plugin(const std::wstring& path)
{
    pass_plugin_file("unload_plugin", path);
}

void plugin_loader::plugin_file_changed(const std::wstring& path, zevur::FileManager::WatchCallbackReason reason,
                                        void* loader)
{
    auto* const self = static_cast<plugin_loader*>(loader);
    if (reason == zevur::FileManager::Deleted)
        self->unload_plugin(path);
    else
        self->reload_plugin(path);
    self->schedule_recreate_commands(0);
}

// Work items also run under a dialog or a menu, which one of the commands may have opened.
void plugin_loader::schedule_recreate_commands(int delay_ms)
{
    const auto when_due = [this] {
        if (px_is_loop_nested() || is_python_running())
            schedule_recreate_commands(busy_retry_ms);
        else
            recreate_commands();
    };
    pending_recreation.start(when_due, delay_ms);
}

command* plugin_loader::find_application_command(const_substring name) const
{
    const auto found = std::ranges::find_if(application_commands, [&](const auto& c) { return name == c->name(); });
    return found == application_commands.end() ? nullptr : found->get();
}

void plugin_loader::create_window_commands(edit_window* window, command_list* out)
{
    enter_python([&] { create_python_commands("create_window_commands", out, wrap_window(window)); });
}

void plugin_loader::create_text_commands(const SP<TextBufferView>& view, command_list* out)
{
    enter_python([&] { create_python_commands("create_text_commands", out, wrap_view(view)); });
}

void plugin_loader::run_line(const std::string& code, edit_window* window, const SP<TextBufferView>& view)
{
    exec_string_with_context(code, window, view);
}

void plugin_loader::recreate_commands()
{
    // The end of a command object runs a plugin's code, which may open and close controls.
    std::vector<SP<control>> controls(text_controls.begin(), text_controls.end());
    controls.insert(controls.end(), window_controls.begin(), window_controls.end());
    for (const SP<control>& c : controls)
        c->clear_cached_commands();

    std::exchange(application_commands, {}).clear();
    enter_python([&] { create_python_commands("create_application_commands", &application_commands); });
}

void plugin_loader::register_window_control(edit_window* window)
{
    window_controls.push_back(window);
    window->clear_cached_commands();
}

void plugin_loader::register_text_control(zuradev_text_control* text)
{
    text_controls.push_back(text);
    text->clear_cached_commands();
}

std::vector<edit_window*> plugin_loader::open_windows() const
{
    std::vector<edit_window*> open = window_controls;
    std::erase_if(open, [](const edit_window* window) { return !window->get_px_window(); });
    return open;
}
