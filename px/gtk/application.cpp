#include "px/application.h"

#include "base/app_paths.h"
#include "base/build_info.h"
#include "base/command_line.h"
#include "base/editor_client.h"
#include "base/editor_socket.h"
#include "base/log.h"
#include "base/path.h"
#include "base/process_locale.h"
#include "px/gtk/application_state.h"
#include "px/gtk/early_keys.h"
#include "px/gtk/native_window.h"
#include "px/gtk/request_listener.h"
#include "px/gtk/run_loop.h"
#include "px/main_queue.h"

#include <gdk/gdkx.h>
#include <glib-unix.h>
#include <gtk/gtk.h>

#include <csignal>
#include <iostream>

std::string g_app_name;

namespace
{
px_application_event_handler* g_app_event_handler = nullptr;
int g_handlers_installed = 0;

constexpr int focus_patience_ms = 2000;

bool g_background_start = false;
bool g_background_request = false;
bool g_asking_to_quit = false;
bool g_exit_requested = false;
bool g_loop_running = false;
std::optional<work_hold> g_exit_hold; // work that followed a quit could undo what was saved for it

editor_lock g_editor_lock;
bool g_owns_data_directory = true;
std::optional<request_listener> g_listener;

// GTK's own handler, which leaves the process.
XIOErrorHandler g_leave_without_display = nullptr;

// A session that ends often takes the X server away first, and whoever has a window killed has the server cut the
// connection.
int on_display_lost(Display* display)
{
    static bool told = false;
    if (g_app_event_handler && !std::exchange(told, true))
        guarded([] { g_app_event_handler->display_lost(); });
    return g_leave_without_display(display);
}

bool open_display(int argc, char** argv)
{
    gtk_disable_setlocale();
    init_process_locale();
    // The desktop finds the program's entry, and with it the icon, by this name.
    if (argc > 0)
        g_set_prgname(leaf_name(argv[0]).str().c_str());
    g_set_application_name(g_app_name.c_str());
    gdk_set_allowed_backends("x11");
    if (gtk_init_check(nullptr, nullptr))
    {
        g_leave_without_display = XSetIOErrorHandler(on_display_lost);
        // For good: GDK would end the process at the first error, and one is bound to come when another program
        // destroys a window that is in use.
        gdk_x11_display_error_trap_push(gdk_display_get_default());
        return true;
    }

    const char* display = g_getenv("DISPLAY");
    std::cerr << "Unable to open the display: " << (display && *display ? display : "DISPLAY is not set") << '\n';
    return false;
}

// The handler may ask the user, and another signal must not ask again on top of that.
void ask_to_quit()
{
    if (g_exit_requested || std::exchange(g_asking_to_quit, true))
        return;
    if (!g_app_event_handler || guarded([] { return g_app_event_handler->can_quit(); }))
        px_exit_event_loop();
    g_asking_to_quit = false;
}

// Not before the loop runs: until then there is nothing to save, and a start that waits for another editor must be
// interruptible. From then on for good, so that no signal cuts the tear-down short.
void listen_for_quit_signals()
{
    static bool listening = false;
    if (std::exchange(listening, true))
        return;

    const auto on_signal = [](void*) -> gboolean {
        run_after_early_input(ask_to_quit);
        return G_SOURCE_CONTINUE;
    };
    // After the keys that the X server has sent already.
    for (int number : { SIGTERM, SIGINT, SIGHUP })
        g_unix_signal_add_full(G_PRIORITY_HIGH_IDLE, number, on_signal, nullptr, nullptr);
}

// The sender may then want the focus back. A window that comes up gets it a little later, and GTK takes it once more
// when the window manager offers it.
void report_obeyed(void* connection, int patience_ms)
{
    constexpr int pause_ms = 20;
    const px_window_t* window = get_current_window();
    if (patience_ms > 0 && !(window && window->focused && !gdk_events_pending()))
        return px_set_timeout(std::bind_front(report_obeyed, connection, patience_ms - pause_ms), pause_ms);

    gdk_display_sync(gdk_display_get_default());
    post_obeyed(connection);
}

void remote_command_line(const editor_request& request, void* connection)
{
    if (!g_app_event_handler)
    {
        log_helper() << "command line received too early";
        return;
    }

    g_background_request = request.background;
    guarded([&] {
        g_app_event_handler->handle_command_line_blob(request.blob.size(), request.blob.data(),
                                                      request.id != 0 ? post_file_closed : nullptr, connection);
    });
    g_background_request = false;
    report_obeyed(connection, request.background ? 0 : focus_patience_ms);
}

// A program that has no data directory shares it with nobody.
bool claim_data_directory()
{
    const std::string& path = get_data_path();
    g_owns_data_directory = path.empty() || g_editor_lock.try_lock(path);
    // A start may take as long as the user needs for a dialog. Whoever has connected waits for its end.
    if (g_owns_data_directory && !path.empty())
        g_listener.emplace(path, remote_command_line);
    return g_owns_data_directory;
}

void finish_start_up()
{
    if (g_listener)
        g_listener->start();
    // The caller has yet to show the first windows.
    px_set_timeout([] { g_background_start = false; }, 0);
}
} // namespace

bool background_requested()
{
    return g_background_start || g_background_request;
}

void px_set_application_event_handler(px_application_event_handler* handler)
{
    g_app_event_handler = handler;
    if (++g_handlers_installed == 2)
        finish_start_up();
}

bool px_init(const char* app_name, const char*, int argc, char** argv, px_file_system** fs)
{
    g_app_name = app_name;
    if (!open_display(argc, argv))
        return false;
    // This has a thread read the list of fonts, while the main one goes on to the theme and the packages.
    pango_cairo_font_map_get_default();

    px_file_system* file_system = px_init_services();
    if (fs)
        *fs = file_system;

    command_line arguments;
    parse_command_line(argc, argv, &arguments);
    g_background_start = arguments.background;

    claim_data_directory();
    return true;
}

bool px_owns_data_directory()
{
    return g_owns_data_directory;
}

bool px_check_already_running(size_t size, const char* data, int wait_count, bool* reached)
{
    if (reached)
        *reached = true;
    if (g_owns_data_directory)
        return false;

    editor_client editor(get_data_path());
    const editor_request request = { wait_count > 0 ? getpid() : 0, g_background_start, std::string(data, size) };
    for (int left = hand_over_attempts; left > 0 && editor.connect_patiently(claim_data_directory); --left)
        if (editor.send(request))
        {
            // An editor that has quit has closed its files too.
            if (wait_count > 0)
                (void)editor.wait_for_closed_files(wait_count);
            return true;
        }
    if (g_owns_data_directory)
        return false;

    std::cerr << "Unable to connect to " << product_name << '\n';
    if (reached)
        *reached = false;
    return true;
}

void px_set_application_icon(const char* path)
{
    GError* failure = nullptr;
    if (!gtk_window_set_default_icon_from_file(path, &failure))
        log_helper() << "Unable to read the icon: " << failure->message;
    g_clear_error(&failure);
}

void px_run_event_loop()
{
    listen_for_quit_signals();
    g_loop_running = true;
    if (!g_exit_requested)
        nested_loop().run();
    g_loop_running = g_exit_requested = false;

    // Nobody would read a request any more. A new start now waits for the lock instead.
    g_listener.reset();
    store_clipboard();
    g_exit_hold.reset();
}

void px_exit_event_loop()
{
    g_exit_requested = true;
    if (g_loop_running)
        g_exit_hold.emplace();
    abandon_nested_loops();
}
