#include "px/gtk/window_placement.h"

#include "px/gtk/menu_bar.h"
#include "px/gtk/window_signals.h"
#include "px/system_services.h"

#include <sstream>
#include <utility>

bool g_use_simple_full_screen = false;

namespace
{

// X11 has 16 bits for a coordinate, and those count device pixels.
constexpr double max_side = 16000;
constexpr double max_coordinate = 32000;

point whole_size(point size)
{
    const auto side = [](double length) { return length >= 1 ? std::min(std::round(length), max_side) : 1; };
    return { side(size.x), side(size.y) };
}

rect area_of(GdkMonitor* monitor, void (*get)(GdkMonitor*, GdkRectangle*))
{
    GdkRectangle r{};
    if (monitor)
        get(monitor, &r);
    return { double(r.x), double(r.y), double(r.x + r.width), double(r.y + r.height) };
}

GdkMonitor* main_monitor()
{
    GdkDisplay* display = gdk_display_get_default();
    GdkMonitor* primary = gdk_display_get_primary_monitor(display);
    return primary ? primary : gdk_display_get_monitor(display, 0);
}

// The frame in the middle of the main screen, no larger than there is room for.
rect centred_frame(point size)
{
    const rect room = px_work_area();
    const double x = room.x1 + std::trunc((room.width() - size.x) / 2);
    const double y = room.y1 + std::trunc((room.height() - size.y) / 2);
    return intersect({ x, y, x + size.x, y + size.y }, room);
}

bool is_on_a_screen(rect frame)
{
    return std::ranges::any_of(px_screen_geometry(),
                               [&](const px_screen_t& screen) { return intersects(screen.frame, frame); });
}

} // namespace

window_placement::window_placement(px_window_t* window, point size)
    : window(window), size_(whole_size(size)), normal_size(size_)
{
    // Positions then mean the inside of the window manager's frame.
    gtk_window_set_gravity(window->toplevel, GDK_GRAVITY_STATIC);
    request_size(size_);
    const rect centred = centred_frame(size_);
    move({ centred.x1, centred.y1 });

    connect_signal(
        window, window->toplevel, "size-allocate",
        [this](GdkRectangle*) { run_unless_held(this->window, [this] { on_allocated(); }); }, G_CONNECT_AFTER);
    connect_signal(window, window->toplevel, "window-state-event", [this](GdkEventWindowState* event) {
        run_unless_held(this->window, [this, state = event->new_window_state] { on_state_changed(state); });
        return false;
    });
    // Nobody else moves a pop-up or a hidden window, so news of their places can only be out of date.
    if (!window->has(px_window_popup))
        connect_signal(window, window->toplevel, "configure-event", [this](GdkEventConfigure* event) {
            if (gdk_window_is_visible(event->window))
                take_origin({ double(event->x), double(event->y) });
            return false;
        });
}

point window_placement::position() const
{
    return origin + point{ 0, menu_bar_height() };
}

rect window_placement::normal_frame() const
{
    const point corner = normal_origin + point{ 0, menu_bar_height() };
    return { corner.x, corner.y, corner.x + normal_size.x, corner.y + normal_size.y };
}

void window_placement::move(point position)
{
    const auto coordinate = [](double c) {
        return std::round(std::fmax(-max_coordinate, std::fmin(c, max_coordinate)));
    };
    take_origin({ coordinate(position.x), coordinate(position.y - menu_bar_height()) });
    gtk_window_move(window->toplevel, int(origin.x), int(origin.y));
}

void window_placement::resize(point size)
{
    request_size(whole_size(size));
    take_size(whole_size(size));
}

void window_placement::keep_content_area(const std::function<void()>& change_menu_bar)
{
    const double height_before = menu_bar_height();
    change_menu_bar();
    const double growth = menu_bar_height() - height_before;
    if (growth == 0)
        return;
    normal_origin.y -= growth;
    if (is_normal())
    {
        move(position() - point{ 0, growth });
        request_size(size_);
    }
}

std::string window_placement::serialise() const
{
    const rect frame = normal_frame();
    std::ostringstream text;
    text << frame.x1 << ' ' << frame.y1 << ' ' << frame.width() << ' ' << frame.height() << ' ' << maximised;
    return text.str();
}

void window_placement::deserialise(const char* text)
{
    int x, y, width, height;
    bool maximise;
    if (!(std::istringstream(text) >> x >> y >> width >> height >> maximise) || width < 1 || height < 1)
        return;
    const point size = whole_size({ double(width), double(height) });
    const rect frame{ double(x), double(y), x + size.x, y + size.y };

    const window_share keep = window->shared_from_this();
    if (maximised && !maximise)
        gtk_window_unmaximize(window->toplevel);
    maximised = false; // so that the frame counts as the normal one
    px_set_widow_frame(window, is_on_a_screen(frame) ? frame : centred_frame(size));
    maximised = maximise;
    if (maximise)
        gtk_window_maximize(window->toplevel);
}

double window_placement::menu_bar_height() const
{
    return window->menu_bar ? window->menu_bar->height() : 0;
}

void window_placement::request_size(point size)
{
    // GTK gives a window that the user cannot resize the size that its contents ask for.
    if (window->has(px_window_fixed_size))
        gtk_widget_set_size_request(window->view, int(size.x), int(size.y));
    gtk_window_resize(window->toplevel, int(size.x), int(size.y + menu_bar_height()));
}

void window_placement::take_origin(point new_origin)
{
    origin = new_origin;
    if (is_normal())
        normal_origin = origin;
}

void window_placement::take_size(point size)
{
    if (is_normal())
        normal_size = size;
    if (std::exchange(size_, size) != size)
        deliver_event(window, { px_event_type::resize });
}

void window_placement::on_allocated()
{
    if (gtk_widget_get_visible(GTK_WIDGET(window->toplevel)))
        take_size({ double(gtk_widget_get_allocated_width(window->view)),
                    double(gtk_widget_get_allocated_height(window->view)) });
}

void window_placement::on_state_changed(GdkWindowState state)
{
    const bool now_full = state & GDK_WINDOW_STATE_FULLSCREEN;
    if (!now_full)
        maximised = state & GDK_WINDOW_STATE_MAXIMIZED;
    if (std::exchange(full_screen_, now_full) != now_full)
        deliver_event(window, { now_full ? px_event_type::full_screen_enter : px_event_type::full_screen_exit });
}

rect px_work_area()
{
    return area_of(main_monitor(), gdk_monitor_get_workarea);
}

std::vector<px_screen_t> px_screen_geometry()
{
    GdkDisplay* display = gdk_display_get_default();
    std::vector<px_screen_t> screens;
    for (int i = 0; display && i < gdk_display_get_n_monitors(display); i++)
    {
        GdkMonitor* monitor = gdk_display_get_monitor(display, i);
        screens.push_back(
            { area_of(monitor, gdk_monitor_get_geometry), double(gdk_monitor_get_scale_factor(monitor)) });
    }
    return screens;
}

point px_window_position(px_window_t* window)
{
    return window->placement->position();
}

point px_window_size(px_window_t* window)
{
    return window->placement->size();
}

rect px_window_outer_frame(px_window_t* window)
{
    GdkWindow* const native = gtk_widget_get_window(GTK_WIDGET(window->toplevel));
    if (!native || gdk_window_get_state(native) & (GDK_WINDOW_STATE_WITHDRAWN | GDK_WINDOW_STATE_ICONIFIED))
        return {};
    GdkRectangle frame;
    gdk_window_get_frame_extents(native, &frame);
    return { double(frame.x), double(frame.y), double(frame.x + frame.width), double(frame.y + frame.height) };
}

point px_window_normal_size(px_window_t* window)
{
    const rect frame = window->placement->normal_frame();
    return { frame.width(), frame.height() };
}

void px_set_window_position(px_window_t* window, point position, bool)
{
    window->placement->move(position);
}

void px_set_window_size(px_window_t* window, double width, double height)
{
    window->placement->resize({ width, height });
}

void px_set_widow_frame(px_window_t* window, rect frame)
{
    window->placement->move({ frame.x1, frame.y1 });
    window->placement->resize({ frame.width(), frame.height() });
}

bool px_get_full_screen(px_window_t* window)
{
    return window->placement->full_screen();
}

void px_set_full_screen(px_window_t* window, bool full_screen)
{
    if (full_screen && window->has(px_window_secondary | px_window_popup) && !g_use_simple_full_screen)
        return;
    post_step(window, [=] { (full_screen ? gtk_window_fullscreen : gtk_window_unfullscreen)(window->toplevel); });
}

std::string px_serialise_window_position(px_window_t* window)
{
    return window->placement->serialise();
}

void px_deserialise_window_position(px_window_t* window, const char* text)
{
    window->placement->deserialise(text);
}
