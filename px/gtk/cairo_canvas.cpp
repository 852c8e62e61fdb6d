#include "px/detail/cairo_base_render_context.h"
#include "px/gtk/shared_pixels.h"
#include "px/gtk/window_canvas.h"
#include "px/gtk/window_signals.h"
#include "px/main_queue.h"

#include <cairo-xlib.h>
#include <gdk/gdkx.h>

namespace
{

constexpr int buffer_idle_ms = 1000;
constexpr int64_t large_frame = 1 << 18; // pixels

// Frames are painted one at a time, so all windows can share one buffer. The second is for an X server that cannot read
// the first.
std::unique_ptr<shared_pixels> g_shared_pixels;
pixel_memory g_pixel_buffer;
size_t g_pixel_buffer_length = 0;
uint64_t g_pixel_buffer_usage_count = 0; // large frames since it was last free

void release_buffer_when_idle()
{
    px_set_timeout(
        [seen = g_pixel_buffer_usage_count] {
            if (g_pixel_buffer_usage_count != seen)
                return release_buffer_when_idle();
            if (g_shared_pixels)
                g_shared_pixels->discard();
            g_pixel_buffer.reset();
            g_pixel_buffer_length = g_pixel_buffer_usage_count = 0;
        },
        buffer_idle_ms);
}

uint32_t* pixels_for_frame(size_t length)
{
    if (!g_shared_pixels || g_shared_pixels->size() < length)
    {
        g_shared_pixels.reset();
        g_shared_pixels = shared_pixels::allocate(length);
    }
    if (g_shared_pixels)
        return g_shared_pixels->prepare();

    if (g_pixel_buffer_length < length)
    {
        g_pixel_buffer = allocate_pixels(length);
        g_pixel_buffer_length = length;
    }
    return g_pixel_buffer.get();
}

// Small frames leave next to nothing in memory, and carets go on blinking for ever.
void count_usage(std::span<const recti> dirty)
{
    int64_t painted = 0;
    for (const recti& r : dirty)
        painted += int64_t(r.width()) * r.height();
    if (painted >= large_frame && ++g_pixel_buffer_usage_count == 1)
        release_buffer_when_idle();
}

px_pixel_buffer paint_frame(px_window_t* window, std::span<const recti> dirty)
{
    count_usage(dirty);
    const int scale = paint_scale(window);
    const recti view = view_bounds(window);
    const int width = view.width() * scale, height = view.height() * scale;
    const px_pixel_buffer buffer{ pixels_for_frame(size_t(width) * height), width, height, width };
    paint_window(window, buffer, dirty);
    return buffer;
}

// What the X server can copy shared pixels to, and where a window's view begins there.
struct x_target
{
    Drawable drawable;
    vector2i origin;
};

// GTK has its frames painted into a pixmap.
std::optional<x_target> target_of(cairo_t* screen, int scale)
{
    cairo_surface_t* surface = cairo_get_group_target(screen);
    double x_scale = 0, y_scale = 0, left = 0, top = 0, x = 0, y = 0;
    cairo_surface_get_device_scale(surface, &x_scale, &y_scale);
    cairo_surface_get_device_offset(surface, &left, &top);
    cairo_user_to_device(screen, &x, &y);
    if (!g_shared_pixels || cairo_surface_get_type(surface) != CAIRO_SURFACE_TYPE_XLIB ||
        cairo_xlib_surface_get_depth(surface) != shared_pixels::depth || x_scale != scale)
        return std::nullopt;
    return x_target{ cairo_xlib_surface_get_drawable(surface), { int(left + x * scale), int(top + y * scale) } };
}

std::optional<x_target> target_of(px_window_t* window)
{
    GdkWindow *toplevel = gtk_widget_get_window(GTK_WIDGET(window->toplevel)),
              *view = gtk_widget_get_window(window->view);
    const int scale = paint_scale(window);
    if (!g_shared_pixels || !view || !gdk_window_is_viewable(view) ||
        gdk_visual_get_depth(gdk_window_get_visual(toplevel)) != shared_pixels::depth ||
        gtk_widget_get_scale_factor(window->view) != scale)
        return std::nullopt;
    int x = 0, y = 0;
    gdk_window_get_position(view, &x, &y);
    return x_target{ gdk_x11_window_get_xid(toplevel), { x * scale, y * scale } };
}

void send_frame(const x_target& target, int stride, int scale, std::span<const recti> dirty)
{
    for (const recti& r : dirty)
    {
        const recti pixels{ r.x1 * scale, r.y1 * scale, r.x2 * scale, r.y2 * scale };
        g_shared_pixels->send(stride, pixels, target.drawable,
                              { target.origin.x + pixels.x1, target.origin.y + pixels.y1 });
    }
}

void copy_frame(px_window_t* window, px_pixel_buffer buffer, cairo_t* screen)
{
    // Those who write pixels themselves leave any alpha behind, so an opaque window does not look at it.
    const cairo_surface_ptr picture =
        surface_over(buffer, window->has(px_window_transparent) ? CAIRO_FORMAT_ARGB32 : CAIRO_FORMAT_RGB24);
    const int scale = paint_scale(window);
    cairo_surface_set_device_scale(picture.get(), scale, scale);
    cairo_save(screen);
    cairo_set_source_surface(screen, picture.get(), 0, 0);
    cairo_pattern_set_extend(cairo_get_source(screen), CAIRO_EXTEND_PAD);
    cairo_set_operator(screen, CAIRO_OPERATOR_SOURCE);
    cairo_paint(screen);
    cairo_restore(screen);
}

std::vector<recti> rects_to_paint(px_window_t* window, cairo_t* screen)
{
    const c_ptr<cairo_rectangle_list_t, cairo_rectangle_list_destroy> clip(cairo_copy_clip_rectangle_list(screen));
    if (clip->status != CAIRO_STATUS_SUCCESS)
        return { view_bounds(window) };

    std::vector<recti> rects;
    for (const cairo_rectangle_t& r : std::span(clip->rectangles, clip->num_rectangles))
        rects.push_back(reach_of(window, { int(std::floor(r.x)), int(std::floor(r.y)), int(std::ceil(r.x + r.width)),
                                           int(std::ceil(r.y + r.height)) }));
    std::erase_if(rects, [](recti r) { return r.empty(); });
    return rects;
}

void draw(px_window_t* window, cairo_t* screen)
{
    const std::vector<recti> dirty = rects_to_paint(window, screen);
    if (dirty.empty())
        return;
    const px_pixel_buffer buffer = paint_frame(window, dirty);
    const int scale = paint_scale(window);
    const std::optional<x_target> target = target_of(screen, scale);
    if (!target)
        return copy_frame(window, buffer, screen);

    cairo_surface_t* surface = cairo_get_group_target(screen);
    cairo_surface_flush(surface);
    send_frame(*target, buffer.stride, scale, dirty);
    cairo_surface_mark_dirty(surface);
}

class cairo_canvas final : public window_canvas
{
public:
    explicit cairo_canvas(px_window_t* window) : window(window)
    {
        connect_signal(window, window->view, "draw", [window](cairo_t* screen) {
            draw(window, screen);
            return true;
        });
    }

    void invalidate(recti area) override
    {
        gtk_widget_queue_draw_area(window->view, area.x1, area.y1, area.width(), area.height());
    }

    bool paint_at_once(std::span<const recti> dirty) override
    {
        const std::optional<x_target> target = target_of(window);
        if (!target)
            return false;
        const px_pixel_buffer buffer = paint_frame(window, dirty);
        if (window->closed)
            return true;
        send_frame(*target, buffer.stride, paint_scale(window), dirty);
        XFlush(gdk_x11_get_default_xdisplay());
        return true;
    }

private:
    px_window_t* const window;
};

} // namespace

std::unique_ptr<window_canvas> make_cairo_canvas(px_window_t* window)
{
    return std::make_unique<cairo_canvas>(window);
}
