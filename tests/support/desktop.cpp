#include "tests/support/desktop.h"

#include "px/application.h"
#include "px/detail/cairo_base_render_context.h"
#include "px/gtk/window_canvas.h"
#include "px/menu.h"

#include <gdk/gdkx.h>

#include <future>

// The sanitizer guesses the extent of a loaded library's thread-local data from its address. For one address in a few
// hundred that the OpenGL driver's may get, the guess is wrong, and the leak checker crashes at the end of the program.
extern "C" const char* __asan_default_options()
{
    return "intercept_tls_get_addr=0";
}

namespace
{
// The window manager works in order, and has to agree before even a window that is never shown may change its size.
void wait_for_window_manager()
{
    Display* display = gdk_x11_get_default_xdisplay();
    const Window probe = XCreateSimpleWindow(display, DefaultRootWindow(display), 0, 0, 1, 1, 0, 0, 0);
    XResizeWindow(display, probe, 2, 2);
    const bool answered = run_until([&] {
        XWindowAttributes now;
        return XGetWindowAttributes(display, probe, &now) && now.width == 2;
    });
    XDestroyWindow(display, probe);
    if (!answered)
        throw std::runtime_error("the window manager does not answer");
}
} // namespace

void desktop_test::SetUp()
{
    // A complaint of GTK's about how it is called is a fault.
    g_log_set_always_fatal(G_LOG_LEVEL_CRITICAL);
    static const bool started = px_init(app_name, "", 0, nullptr, nullptr);
    ASSERT_TRUE(started) << "run this program through tools/with-desktop";
    // The theme's fades would repaint windows at times of their own.
    g_object_set(gtk_settings_get_default(), "gtk-enable-animations", false, nullptr);
    // The first key brings a keyboard's own map with it, and the window manager has no shortcuts while it reads that.
    xdotool("mousemove 9999 9999 key shift");
}

void desktop_test::TearDown()
{
    if (!gdk_display_get_default())
        return;
    for (const window_share& window : open_windows())
        px_destroy_window(window.get());
    px_release_mouse();
    px_set_menu({});
    px_set_menu_delegate(nullptr);
    settle();
}

std::string run_command(const std::string& command)
{
    std::string output;
    auto status = std::async(std::launch::async, [&] {
        FILE* pipe = popen(command.c_str(), "re");
        for (int c; pipe && (c = fgetc(pipe)) != EOF;)
            output += char(c);
        return pipe ? pclose(pipe) : -1;
    });
    const auto ended = [&] { return status.wait_for(std::chrono::seconds(0)) == std::future_status::ready; };
    if (!run_until(ended, std::chrono::minutes(2)) || status.get() != 0)
        throw std::runtime_error("failed: " + command);
    if (output.ends_with('\n'))
        output.pop_back();
    return output;
}

std::string xdotool(const std::string& arguments)
{
    // The input is to meet the windows and grabs that have been asked for so far.
    gdk_display_sync(gdk_display_get_default());
    const std::string output = run_command("xdotool " + arguments);
    settle();
    return output;
}

void settle()
{
    wait_for_window_manager();
    // GDK puts events off while a frame is under way, and the loop then looks idle.
    do
        drain_main_queue();
    while (gdk_events_pending());
}

screen_picture::screen_picture(recti area) : size{ area.width(), area.height() }
{
    Display* display = gdk_x11_get_default_xdisplay();
    XImage* image =
        XGetImage(display, DefaultRootWindow(display), area.x1, area.y1, size.x, size.y, AllPlanes, ZPixmap);
    for (int y = 0; y < size.y; y++)
        for (int x = 0; x < size.x; x++)
            pixels.push_back(XGetPixel(image, x, y) & 0xFFFFFF);
    XDestroyImage(image);
}

color screen_picture::at(int x, int y) const
{
    const uint32_t pixel = pixels.at(size_t(y) * size.x + x);
    return { uint8_t(pixel >> 16), uint8_t(pixel >> 8), uint8_t(pixel), 255 };
}

recti screen_picture::ink_bounds(color background) const
{
    recti bounds;
    for (int y = 0; y < size.y; y++)
        for (int x = 0; x < size.x; x++)
            if (at(x, y) != background)
                bounds = enclosing(bounds, { x, y, x + 1, y + 1 });
    return bounds;
}

void screen_picture::save(const std::string& name) const
{
    const char* folder = getenv("CORVANE_SCREENSHOTS");
    if (!folder)
        return;
    std::vector<uint32_t> copy = pixels;
    const cairo_surface_ptr image = surface_over({ copy.data(), size.x, size.y, size.x }, CAIRO_FORMAT_RGB24);
    EXPECT_EQ(cairo_surface_write_to_png(image.get(), (folder + ('/' + name) + ".png").c_str()), CAIRO_STATUS_SUCCESS);
}

scoped_scale::scoped_scale(int scale)
{
    gdk_x11_display_set_window_scale(gdk_display_get_default(), scale);
}

scoped_scale::~scoped_scale()
{
    gdk_x11_display_set_window_scale(gdk_display_get_default(), 1);
}
