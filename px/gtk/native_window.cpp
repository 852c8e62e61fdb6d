#include "px/gtk/native_window.h"

#include "base/clock.h"
#include "px/gtk/application_state.h"
#include "px/gtk/drop_target.h"
#include "px/gtk/early_keys.h"
#include "px/gtk/event_gate.h"
#include "px/gtk/input_method.h"
#include "px/gtk/keyboard.h"
#include "px/gtk/menu_bar.h"
#include "px/gtk/modal_dialog.h"
#include "px/gtk/run_loop.h"
#include "px/gtk/window_canvas.h"
#include "px/gtk/window_cursor.h"
#include "px/gtk/window_placement.h"
#include "px/gtk/window_pointer.h"
#include "px/gtk/window_signals.h"
#include "px/gtk/window_stack.h"

#include <gdk/gdkx.h>

#include <utility>

struct modal_run
{
    nested_loop loop;
    int code = -1;
};

namespace
{

// Never destroyed: the handlers of windows that are still open at the end have nothing left to talk to.
auto& g_open_windows = *new std::vector<window_share>;
uint64_t g_focus_serial = 0;

template <class Visitor>
void for_each_open_window(Visitor visit)
{
    for (const window_share& window : open_windows())
        if (!window->closed)
            guarded([&] { visit(window.get()); });
}

void pre_paint_all()
{
    for_each_open_window([](px_window_t* window) {
        window->handler->pre_paint();
        window->input->follow_client();
    });
    deliver_early_input();
}

void pre_sleep_all()
{
    for_each_open_window([](px_window_t* window) { window->handler->pre_sleep(); });
    for_each_open_window(flush_dirty_rects);
}

// A frame comes too late for somebody who types: GTK may hold it back for 16 ms. But keys that wait already, as behind
// a slow one, go before painting.
void show_typing()
{
    constexpr double pause_seconds = 0.004;
    static uint64_t last_shown = 0;
    if (has_early_press() || timestamp_to_seconds(int64_t(timestamp_now() - last_shown)) < pause_seconds)
        return;
    for_each_open_window([](px_window_t* window) { window->handler->pre_sleep(); });
    for_each_open_window(show_dirty_rects);
    last_shown = timestamp_now();
}

void let_pointer_through(GtkWidget* toplevel)
{
    const c_ptr<cairo_region_t, cairo_region_destroy> nothing(cairo_region_create());
    gtk_widget_input_shape_combine_region(toplevel, nothing.get());
}

void apply_style(px_window_t* window, px_window_t* parent)
{
    GtkWindow* toplevel = window->toplevel;
    gtk_window_set_decorated(toplevel, !window->has(px_window_borderless));
    gtk_window_set_resizable(toplevel, !window->has(px_window_fixed_size));
    if (window->has(px_window_modal))
        gtk_window_set_type_hint(toplevel, GDK_WINDOW_TYPE_HINT_DIALOG);
    if (window->has(px_window_modal | px_window_popup))
        gtk_window_set_transient_for(toplevel, toplevel_of(parent ? parent : get_current_window()));
    if (!window->has(px_window_transparent))
        return;

    GtkWidget* widget = GTK_WIDGET(toplevel);
    gtk_widget_set_app_paintable(widget, true);
    gtk_widget_set_visual(widget, gdk_screen_get_rgba_visual(gtk_widget_get_screen(widget)));
    if (window->has(px_window_popup))
        connect_signal(window, widget, "map", [widget] { let_pointer_through(widget); });
}

std::unique_ptr<window_canvas> make_canvas(px_window_t* window)
{
    if (window->has(px_window_opengl) && !window->has(px_window_transparent))
        if (auto canvas = make_opengl_canvas(window))
            return canvas;
    return make_cairo_canvas(window);
}

// They keep the others waiting, and would make the one that somebody has turned to look dead.
void end_modal_runs_behind(const px_window_t* focused)
{
    for (const window_share& window : open_windows())
        if (window->modal && window->focus_serial && !focused->modal)
            px_destroy_window(window.get());
}

void on_focus_change(px_window_t* window, bool gained)
{
    if (std::exchange(window->focused, gained) == gained)
        return;
    if (gained)
    {
        make_current_window(window);
        end_modal_runs_behind(window);
        modal_dialog::follow_focus(window->toplevel);
    }
    window->input->focus_changed();
    deliver_event(window, { gained ? px_event_type::focus_gained : px_event_type::focus_lost });
}

// A window keeps the focus while its pop-up menu has the keyboard, since the menu's commands are meant for it.
void connect_focus(px_window_t* window)
{
    const auto report = [window](bool gained) { run_unless_held(window, [=] { on_focus_change(window, gained); }); };
    for (const char* signal : { "focus-in-event", "focus-out-event" })
        connect_signal(window, window->toplevel, signal, [=](GdkEventFocus* event) {
            if (event->in || !GTK_IS_MENU(gtk_grab_get_current()) || !has_focus_of_server(window->toplevel))
                report(event->in);
            return false;
        });
    // No event tells of a focus that has left in the meantime.
    connect_signal(window, window->view, "grab-notify", [=](gboolean released) {
        if (released && window->focused && !has_focus_of_server(window->toplevel))
            post_step(window, [=] { report(has_focus_of_server(window->toplevel)); });
    });
}

void end_window(px_window_t* window, px_window_close_event_t how)
{
    const window_share open = if_open(window->weak_from_this());
    if (!open)
        return;
    window->closed = true;
    std::erase(g_open_windows, open);

    px_event_t event{ px_event_type::window_close, window };
    event.window_close = how;
    guarded([&] { window->handler->handle_event(&event); });
    if (window->modal)
        window->modal->loop.stop();
    window->input->disconnect();
    if (!window->has(px_window_popup))
        pass_focus_on(window->toplevel, toplevel_of(next_in_sight(window)));
    gtk_widget_destroy(GTK_WIDGET(window->toplevel));
}

void connect_toplevel(px_window_t* window)
{
    connect_signal(window, window->toplevel, "delete-event", [window](GdkEvent*) {
        // Guarded here, since an unanswered signal would have GTK destroy the window.
        if (guarded([&] { return window->handler->can_close(); }))
            px_destroy_window(window);
        return true;
    });
    // Another program may take the window away without asking.
    connect_signal(window, window->toplevel, "destroy", [window] { end_window(window, { .destroyed = true }); });
    for (const char* signal : { "key-press-event", "key-release-event" })
        connect_signal(window, window->toplevel, signal,
                       [window](GdkEventKey* event) { return handle_key_event(window, event); });
}

void take_focus_from_others(px_window_t* window)
{
    px_window_t* const before = get_current_window();
    if (before && before != window && (before->focused || before == window_awaiting_focus()))
        await_focus(window->toplevel, before);

    GdkWindow* native = gtk_widget_get_window(GTK_WIDGET(window->toplevel));
    // With any older time the window manager takes the request for an attempt to steal the focus.
    const uint32_t time = gdk_x11_get_server_time(native);
    gtk_window_present_with_time(window->toplevel, time);
    // Without a window manager nobody gives it to a new window.
    if (!gdk_x11_screen_supports_net_wm_hint(gdk_screen_get_default(), gdk_atom_intern("_NET_ACTIVE_WINDOW", false)))
        gdk_window_focus(native, time);
}

// A pop-up may come by itself, as completions do, when somebody has just opened a menu.
void keep_below_menus(GdkWindow* popup)
{
    GtkWidget* lowest = nullptr;
    for (GtkWidget* menu = gtk_grab_get_current(); GTK_IS_MENU(menu);
         menu = gtk_menu_shell_get_parent_shell(GTK_MENU_SHELL(menu)))
        lowest = menu;
    if (lowest)
        gdk_window_restack(popup, gtk_widget_get_window(gtk_widget_get_toplevel(lowest)), false);
}

void show(px_window_t* window, bool with_focus)
{
    const window_share keep = window->shared_from_this();
    GtkWidget* widget = GTK_WIDGET(window->toplevel);
    if (!gtk_widget_get_visible(widget))
        window->placement->before_showing();
    gtk_widget_realize(widget);
    gtk_window_set_focus_on_map(window->toplevel, with_focus);

    GdkWindow* native = gtk_widget_get_window(widget);
    if (with_focus && !window->has(px_window_popup))
        return take_focus_from_others(window);
    if (gtk_widget_get_visible(widget))
        gdk_window_raise(native);
    else
        gtk_widget_show(widget);
    if (window->has(px_window_popup))
        keep_below_menus(native);
}

} // namespace

// The widgets are referenced, so that a handler that goes on using its closed window finds them, though destroyed.
px_window_t::px_window_t(px_window_event_handler* handler, uint32_t flags)
    : flags(flags), handler(handler),
      toplevel(GTK_WINDOW(g_object_ref(gtk_window_new(has(px_window_popup) ? GTK_WINDOW_POPUP : GTK_WINDOW_TOPLEVEL)))),
      column(GTK_BOX(gtk_box_new(GTK_ORIENTATION_VERTICAL, 0))), view(g_object_ref(gtk_event_box_new()))
{
    gtk_widget_set_app_paintable(view, true);
    gtk_widget_set_can_focus(view, true);
    gtk_box_pack_end(column, view, true, true, 0);
    gtk_container_add(GTK_CONTAINER(toplevel), GTK_WIDGET(column));
    gtk_widget_show_all(GTK_WIDGET(column));
    gtk_window_set_focus(toplevel, view);
}

px_window_t::~px_window_t()
{
    handler.reset();
    g_object_unref(view);
    g_object_unref(toplevel);
}

std::vector<window_share> open_windows()
{
    return g_open_windows;
}

window_share if_open(const std::weak_ptr<px_window_t>& window)
{
    const window_share share = window.lock();
    return share && !share->closed ? share : nullptr;
}

px_window_t* get_current_window()
{
    if (px_window_t* const next = window_awaiting_focus())
        return next;
    const auto last = std::ranges::max_element(g_open_windows, {}, &px_window_t::focus_serial);
    return last != g_open_windows.end() && (*last)->focus_serial ? last->get() : nullptr;
}

void make_current_window(px_window_t* window)
{
    window->focus_serial = ++g_focus_serial;
}

px_window_t* window_of(GdkWindow* native)
{
    GdkWindow* const toplevel = native ? gdk_window_get_toplevel(native) : nullptr;
    const auto is_there = [=](const window_share& w) {
        return toplevel && gtk_widget_get_window(GTK_WIDGET(w->toplevel)) == toplevel;
    };
    const auto found = std::ranges::find_if(g_open_windows, is_there);
    return found != g_open_windows.end() ? found->get() : nullptr;
}

GtkWindow* toplevel_of(px_window_t* window)
{
    return window ? window->toplevel : nullptr;
}

bool has_focus_of_server(GtkWindow* window)
{
    Window focus = 0;
    int revert_to = 0;
    XGetInputFocus(gdk_x11_get_default_xdisplay(), &focus, &revert_to);
    GdkWindow* focused = gdk_x11_window_lookup_for_display(gdk_display_get_default(), focus);
    return focused && focused == gtk_widget_get_window(GTK_WIDGET(window));
}

bool deliver_event(px_window_t* window, px_event_t event)
{
    const window_share open = if_open(window->weak_from_this());
    if (!open)
        return false;
    event.window = window;
    const bool used = guarded([&] { return window->handler->handle_event(&event); });
    if (!window->closed)
        guarded([&] { window->handler->pre_paint(); });
    if (!window->closed)
        guarded([&] { window->cursor->after_event(); });
    guarded([&] { window->input->follow_client(); });
    request_pre_sleep();
    return used;
}

px_window_t* px_create_window(px_window_event_handler* handler, px_window_t* parent, double width, double height,
                              const char* title, uint32_t flags)
{
    if (!gdk_display_get_default())
        return nullptr;
    g_window_hooks = { pre_paint_all, pre_sleep_all, show_typing };
    install_event_gate();

    px_window_t* window = g_open_windows.emplace_back(std::make_shared<px_window_t>(handler, flags)).get();
    apply_style(window, parent);
    if (!window->has(px_window_borderless))
        px_set_window_title(window, title);
    window->placement = std::make_unique<window_placement>(window, point{ width, height });
    window->pointer = std::make_unique<window_pointer>(window);
    window->cursor = std::make_unique<window_cursor>(window);
    window->input = std::make_unique<input_method>(window);
    window->drops = std::make_unique<drop_target>(window);
    connect_focus(window);
    connect_toplevel(window);
    window->menu_bar = std::make_unique<window_menu_bar>(window);
    window->menu_bar->refresh();
    // Last, since OpenGL needs the window to exist on the X server, and much can only be set before that.
    window->canvas = make_canvas(window);
    return window;
}

void px_destroy_window(px_window_t* window)
{
    end_window(window, {});
}

std::weak_ptr<px_window_t> px_window_lifetime(px_window_t* window)
{
    return window->weak_from_this();
}

px_window_event_handler* px_get_window_event_handler(px_window_t* window)
{
    return window ? window->handler.get() : nullptr;
}

void px_show_window(px_window_t* window)
{
    if (!window->closed)
        show(window, !background_requested());
}

void px_bring_to_front(px_window_t* window)
{
    if (!background_requested())
        px_show_window(window);
}

void px_show_window_without_focus(px_window_t* window)
{
    if (!window->closed)
        show(window, false);
}

void px_hide_window(px_window_t* window)
{
    gtk_widget_hide(GTK_WIDGET(window->toplevel));
}

int px_run_modal_window(px_window_t* window)
{
    const std::weak_ptr<px_window_t> weak = window->weak_from_this();
    modal_run run;
    window->modal = &run;
    gtk_window_set_modal(window->toplevel, true);
    px_show_window(window);
    if (!run.loop.run())
        if (const window_share open = if_open(weak))
            px_destroy_window(window);
    return run.code;
}

void px_stop_modal_window(px_window_t* window, int code)
{
    post_step(window, [window, code] {
        if (window->modal)
            window->modal->code = code;
        px_destroy_window(window);
    });
}

bool px_has_input_focus(px_window_t* window)
{
    return window && window->focused;
}

void px_acquire_input_focus(px_window_t* window)
{
    if (!window || window->closed || background_requested() || !gtk_widget_get_visible(GTK_WIDGET(window->toplevel)))
        return;
    GtkWidget* grab = gtk_grab_get_current();
    if (!grab || gtk_widget_get_toplevel(grab) == GTK_WIDGET(window->toplevel))
        show(window, true);
}
