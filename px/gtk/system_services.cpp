#include "px/system_services.h"

#include "base/log.h"
#include "px/detail/c_ptr.h"
#include "px/gtk/run_loop.h"
#include "px/main_queue.h"

#include <gtk/gtk.h>
#include <sys/wait.h>

#include <optional>
#include <utility>

namespace
{
using c_string = c_ptr<char, g_free>;
template <class T>
using object_ptr = c_ptr<T, g_object_unref>;

// Receives the error of a call to GLib.
class call_error
{
public:
    call_error() = default;
    call_error(const call_error&) = delete;
    ~call_error() { g_clear_error(&error); }

    GError** out() { return &error; }
    const char* message() const { return error ? error->message : ""; }

private:
    GError* error = nullptr;
};

// Sends all input to a widget that nobody sees.
class input_block
{
public:
    input_block() : sink(gdk_display_get_default() ? gtk_invisible_new() : nullptr)
    {
        if (sink)
            gtk_grab_add(sink.get());
    }

    // The loop takes one event a turn, so some that came during the block may still be waiting.
    ~input_block()
    {
        if (!sink)
            return;
        gdk_display_sync(gdk_display_get_default());
        while (gdk_events_pending())
            g_main_context_iteration(nullptr, false);
    }

private:
    c_ptr<GtkWidget, gtk_widget_destroy> sink; // its end is the end of the grab
};

// The windows are still painted meanwhile. Answers as a shell does: the exit status, or 128 and the signal.
int wait_for_child(GPid child)
{
    constexpr int killed_base = 128;
    const work_hold hold;
    const input_block block;

    std::optional<int> status;
    const auto on_exit = [](GPid, int how, void* out) { *static_cast<std::optional<int>*>(out) = how; };
    g_child_watch_add(child, on_exit, &status);
    run_loop_until([&] { return status.has_value(); });
    return WIFEXITED(*status) ? WEXITSTATUS(*status) : killed_base + WTERMSIG(*status);
}

// pkexec runs its program in another folder.
std::string absolute_path(const char* path)
{
    return g_path_is_absolute(path) ? path : std::string(c_string(g_get_current_dir()).get()) + '/' + path;
}

std::string file_uri(const std::string& path)
{
    return c_string(g_file_get_uri(object_ptr<GFile>(g_file_new_for_path(path.c_str())).get())).get();
}

// The request to a file manager to show one file, which falls back on opening the folder. It owns itself.
struct reveal_request
{
    static void on_bus(GObject*, GAsyncResult* result, void* data)
    {
        std::unique_ptr<reveal_request> self(static_cast<reveal_request*>(data));
        const object_ptr<GDBusConnection> bus(g_bus_get_finish(result, nullptr));
        if (!bus)
            return px_open_url(self->folder.c_str());

        constexpr char service[] = "org.freedesktop.FileManager1";
        const char* const items[] = { self->file.c_str(), nullptr };
        GVariant* arguments = g_variant_new("(^ass)", items, "");
        g_dbus_connection_call(bus.get(), service, "/org/freedesktop/FileManager1", service, "ShowItems", arguments,
                               nullptr, G_DBUS_CALL_FLAGS_NONE, -1, nullptr, on_reply, self.release());
    }

    static void on_reply(GObject* bus, GAsyncResult* result, void* data)
    {
        const std::unique_ptr<reveal_request> self(static_cast<reveal_request*>(data));
        if (!c_ptr<GVariant, g_variant_unref>(g_dbus_connection_call_finish(G_DBUS_CONNECTION(bus), result, nullptr)))
            px_open_url(self->folder.c_str());
    }

    std::string folder, file; // as URIs
};

// For settings that are a number or a gboolean. Without a display there are none.
int desktop_setting(const char* name, int fallback)
{
    int setting = fallback;
    if (GtkSettings* settings = gtk_settings_get_default())
        g_object_get(settings, name, &setting, nullptr);
    return setting;
}

std::function<void()> g_on_scroll_bar_style_changed;

void scroll_bar_style_changed()
{
    if (const auto callback = g_on_scroll_bar_style_changed)
        callback();
}
} // namespace

bool px_administrator_copy_file(const char* source, const char* destination)
{
    constexpr int dismissed = 126, not_authorised = 127;
    const std::string from = absolute_path(source), to = absolute_path(destination);
    // While the user types the password, the destination may become a link to any file of the system.
    const std::string input = "if=" + from, output = "of=" + to;
    const char* argv[] = { "pkexec",       "--disable-internal-agent",
                           "/bin/dd",      input.c_str(),
                           output.c_str(), "oflag=nofollow",
                           "conv=fsync",   "bs=1M",
                           "status=none",  nullptr };

    GPid child = 0;
    call_error error;
    if (!g_spawn_async(nullptr, const_cast<char**>(argv), nullptr,
                       GSpawnFlags(G_SPAWN_SEARCH_PATH | G_SPAWN_DO_NOT_REAP_CHILD), nullptr, nullptr, &child,
                       error.out()))
    {
        log_helper() << "Error Creating Initial Authorization: " << error.message();
        return false;
    }

    const int status = wait_for_child(child);
    if (status == dismissed || status == not_authorised)
        log_helper() << "Copy Rights Unsuccessful: " << status;
    else if (status != 0)
        log_helper() << "Error: " << status;
    return status == 0;
}

void px_open_url(const char* url)
{
    if (call_error error; !g_app_info_launch_default_for_uri(url, nullptr, error.out()))
        log_helper() << "Unable to open " << url << ": " << error.message();
}

void px_open_dir(const char* folder, const char* file)
{
    if (!folder || !*folder)
        return;
    if (!file || !*file)
        return px_open_url(file_uri(folder).c_str());

    const c_string path(g_build_filename(folder, file, nullptr));
    g_bus_get(G_BUS_TYPE_SESSION, nullptr, reveal_request::on_bus,
              new reveal_request{ file_uri(folder), file_uri(path.get()) });
}

void px_exec(const char* path)
{
    const char* argv[] = { path, nullptr };
    if (call_error error; !g_spawn_async(nullptr, const_cast<char**>(argv), nullptr, G_SPAWN_DEFAULT, nullptr, nullptr,
                                         nullptr, error.out()))
        log_helper() << "Unable to start " << path << ": " << error.message();
}

double px_caret_blink_time()
{
    static const double seconds =
        desktop_setting("gtk-cursor-blink", true) ? desktop_setting("gtk-cursor-blink-time", 1000) / 1000.0 : 0.0;
    return seconds;
}

int px_drag_threshold()
{
    return desktop_setting("gtk-dnd-drag-threshold", 8);
}

bool px_scroll_by_pages()
{
    return !desktop_setting("gtk-primary-button-warps-slider", false);
}

bool px_use_overlay_scroll_bars()
{
    return desktop_setting("gtk-overlay-scrolling", false);
}

void px_watch_overlay_scroll_bars(void (*callback)(void*), void* argument)
{
    g_on_scroll_bar_style_changed = nullptr;
    if (callback)
        g_on_scroll_bar_style_changed = [=] { callback(argument); };

    static bool connected = false;
    GtkSettings* settings = gtk_settings_get_default();
    if (settings && !std::exchange(connected, true))
        g_signal_connect(settings, "notify::gtk-overlay-scrolling",
                         G_CALLBACK(+[] { px_set_timeout(scroll_bar_style_changed, 0); }), nullptr);
}
