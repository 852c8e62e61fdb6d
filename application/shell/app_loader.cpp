#include "application/shell/app_loader.h"

#include "application/overlay/command_loader.h"
#include "application/plugins/plugin_loader.h"
#include "application/plugins/python_runtime.h"
#include "application/shell/global_settings.h"
#include "application/shell/interface_files.h"
#include "application/shell/menu_delegate.h"
#include "application/shell/package_order.h"
#include "application/shell/package_setup.h"
#include "application/shell/theme_loader.h"
#include "application/shell/update_check.h"
#include "application/shell/window_list.h"
#include "base/app_paths.h"
#include "base/clock.h"
#include "base/command_line.h"
#include "base/file.h"
#include "base/log.h"
#include "px/clipboard.h"
#include "px/dialogs.h"
#include "px/system_services.h"
#include "ui/font/gamma_conversion.h"
#include "ui/model/notifications.h"
#include "ui/settings/setting_or.h"
#include "ui/settings/settings_loader.h"
#include "ui/settings/shared_catalogue.h"
#include "ui/settings/startup_cache.h"
#include "zuradev/core/notification_manager.h"
#include "zuradev/ui/text/buffer/reader_pool.h"
#include "zuradev/ui/text/snippet/snippet_manager.h"
#include "zuradev/ui/text/startup/engine.h"

uint64_t g_startup = 0;

namespace
{

// The first window reads them, and would have to wait for the disk.
constexpr const char* window_settings_files[] = {
    "Widget.corvane-settings",
    "Widget - Theme.corvane-settings",
    "Minimap.corvane-settings",
};

class settings_callback final : public load_settings_callback
{
public:
    explicit settings_callback(std::function<void(SP<settings>)> on_loaded) : on_loaded(std::move(on_loaded)) {}
    void settings_loaded(SP<settings> top_layer) override { on_loaded(std::move(top_layer)); }

private:
    const std::function<void(SP<settings>)> on_loaded;
};

double seconds_since_startup()
{
    return timestamp_to_seconds(int64_t(timestamp_now() - g_startup));
}

// Takes about as long as Python does to start, and would hold up the first window.
void prepare_interface()
{
    (void)px_use_overlay_scroll_bars(); // the first question about the desktop's settings has GTK read its theme
    init_gamma_tables();
}

void start_python()
{
    python_init(get_executable_fname().c_str(), get_executable_path().c_str(), prepare_interface);
}

} // namespace

class app_loader::cat_loaded final : public catalogue_loaded_callback
{
public:
    explicit cat_loaded(app_loader* owner) : owner(owner), done(owner->pending_loads.add()) {}

    void catalogue_loaded(catalogue*) override
    {
        owner->catalogue_ready();
        done();
    }

private:
    app_loader* const owner;
    const std::function<void()> done;
};

app_loader::app_loader(px_file_system* file_system, command_line* cl)
    : file_system(file_system), cl(cl), pending_loads([this] { start(); }), ignored_packages(get_packages_path())
{}

app_loader::~app_loader()
{
    if (windows)
    {
        global_settings->clear_on_change(this);
        if (zuradev_save_settings(global_settings))
            loader->flush_mutable_settings(preferences_file);
        zuradev_shutdown();
    }
    unsubscribe_from_notifications(this);
    px_set_menu_delegate(nullptr);
    g_window_list = nullptr;
    g_command_loader = nullptr;
    g_catalogue = nullptr;
    g_menu_loader = nullptr;
    python_shutdown();
}

int app_loader::init()
{
    const auto done = pending_loads.add();
    if (may_use_session_files())
    {
        read_session(get_session_path(), &session);
        read_session(get_auto_save_path(), &auto_save_session);
    }
    if (!set_up_packages())
        return package_setup_failed;

    // The workers scan while Python starts.
    load_catalogue();
    if (!did_run_package_setup)
        start_python();
    done();
    return 0;
}

bool app_loader::set_up_packages()
{
    const std::string source_dir = get_executable_path() + "/Pristine Packages";
    if (is_development_mode() || !should_run_package_setup(source_dir, get_data_path()))
        return true;

    migrate_user_settings(get_packages_path());
    did_run_package_setup = true;
    start_python();
    std::string output;
    if (run_package_setup(source_dir, get_data_path(), &output))
        return true;

    // One damaged archive leaves the others installed, and the editor needs only this one.
    px_show_error(nullptr, ("Unable to run package setup:\n\n" + output).c_str());
    return directory_exists((get_packages_path() + "/Default").c_str());
}

void app_loader::read_session(const std::string& path, saved_session* target)
{
    read_session_file(file_system, path, [target, done = pending_loads.add()](saved_session found) {
        *target = std::move(found);
        done();
    });
}

void app_loader::load_catalogue()
{
    ignored_packages.read_cache();
    packages = new catalogue(file_system, get_packages_path(), {}, ignored_packages.folder_filter(), {},
                             compare_package_names, std::make_unique<cat_loaded>(this), 0);
}

void app_loader::catalogue_ready()
{
    log_helper() << "catalogue loaded";
    interface = std::make_unique<interface_files>(packages.get(), file_system);
    g_catalogue = packages.get();
    g_menu_loader = &interface->menus;
    interface->load(&pending_loads);

    loader = std::make_unique<settings_loader>(file_system, packages.get());
    load_settings(preferences_file, [this](SP<settings> preferences) { settings_loaded(std::move(preferences)); });
    for (const char* name : window_settings_files)
        load_settings(name, [](SP<settings>) {});

    // After a grammar or a colour scheme has changed, every view is to read its settings again.
    subscribe_to_notifications(this, "reload_file_settings",
                               [this](const value&) { loader->load_settings(preferences_file)->notify_change(); });

    palette_commands = std::make_unique<command_loader>(packages.get(), file_system);
    g_command_loader = palette_commands.get();

    zuradev_init(packages.get(), file_system, loader.get(), &interface->menus);
    g_show_clipboard_failure = [](const char* text) {
        NotificationManager::instance()->statusMessage(const_substring(text));
    };
    load_plugins();
}

void app_loader::load_plugins()
{
    const uint64_t start = timestamp_now();
    plugins = std::make_unique<plugin_loader>();
    plugins->init(loader.get());
    log_helper() << "plugin init time: " << timestamp_to_seconds(int64_t(timestamp_now() - start));
}

void app_loader::load_settings(const char* name, std::function<void(SP<settings>)> on_loaded)
{
    loader->async_load_settings(
        name, std::make_unique<settings_callback>([on_loaded, done = pending_loads.add()](SP<settings> layer) {
            on_loaded(std::move(layer));
            done();
        }));
}

void app_loader::settings_loaded(SP<settings> preferences)
{
    global_settings = std::move(preferences);
    g_use_simple_full_screen = setting_or(*global_settings, "use_simple_full_screen", g_use_simple_full_screen);
    themes = std::make_unique<theme_loader>(packages, file_system, global_settings);
    themes->load(pending_loads.add());
}

void app_loader::start()
{
    log_helper() << "app ready";
    windows = std::make_unique<window_list>(file_system, packages.get(), loader.get(), plugins.get(), global_settings,
                                            make_sp<settings>(), &interface->bindings, &interface->pointer_bindings,
                                            themes->current());
    g_window_list = windows.get();
    menu_delegate = std::make_unique<corvane_menu_delegate>(windows.get(), &interface->bindings);
    px_set_menu_delegate(menu_delegate.get());

    zuradev_load_settings(global_settings);
    interface->follow_changes();
    global_settings->add_on_change(this, [this] { global_settings_changed(); });
    themes->follow_changes([this](const theme* look) { windows->set_theme(look); });
    // Before the first window, whose fields would otherwise be styled twice.
    global_settings_changed();

    log_helper() << "pre session restore time: " << seconds_since_startup();
    restore_session();

    write_startup_cache();
    begin_reading_files();
    SnippetManager::instance()->loadSnippets();
    log_helper() << "startup time: " << seconds_since_startup()
                 << (did_run_package_setup ? " (package setup was run)" : " (package setup was not run)");
}

void app_loader::restore_session()
{
    if (!windows->restore_session(auto_save_session.contents, session.contents) &&
        setting_or(*global_settings, "create_window_at_startup", true))
        windows->show_new_window();

    for (saved_session* used : { &auto_save_session, &session })
    {
        if (!used->complaint.empty())
        {
            reportError(used->complaint);
            windows->auto_save_required_now(); // the file has another name now, also when most of it has come back
        }
        *used = {};
    }

    // Only now, or a quit could save half of the session over the whole.
    px_set_application_event_handler(windows.get());
    windows->handle_command_line(*cl, nullptr, nullptr);
    if (!is_development_mode())
        check_for_update(false);
}

void app_loader::global_settings_changed()
{
    copy_global_settings(*global_settings);
    follow_theme_with_widget_settings(*global_settings, loader.get());
    windows->update_window_titles();
    if (ignored_packages.update(*global_settings, time_now_seconds()))
        packages->set_filter({}, ignored_packages.folder_filter(), {});
}
