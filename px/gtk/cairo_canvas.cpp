#include "px/detail/cairo_base_render_context.h"
#include "px/gtk/shared_pixels.h"
#include "px/gtk/window_canvas.h"
#include "px/gtk/window_signals.h"

#include <cairo-xlib.h>
#include <gdk/gdkx.h>

namespace
{

// A picture is painted in bands of so many pixels, which stay in the processor's cache and leave little in memory.
constexpr size_t band_size = 1 << 18;

// Frames are painted one at a time, so all windows can share one buffer. The second is for what the first cannot hold,
// and for X servers that cannot read that.
std::unique_ptr<shared_pixels> g_shared_pixels;
pixel_memory g_pixel_buffer;
size_t g_pixel_buffer_length = 0;

uint32_t* take_pixels(size_t count)
{
    if (!g_shared_pixels)
        g_shared_pixels = shared_pixels::allocate(2 * band_size);
    if (g_shared_pixels && count <= band_size)
        return g_shared_pixels->take(count);

    if (g_pixel_buffer_length < count)
    {
        g_pixel_buffer = allocate_pixels(count);
        g_pixel_buffer_length = count;
    }
    return g_pixel_buffer.get();
}

// A denser screen than there are images for gets an enlargement.
bool is_enlarged(px_window_t* window)
{
    return gtk_widget_get_scale_factor(window->view) != paint_scale(window);
}

// Rows of a window's view.
struct band
{
    px_pixel_buffer pixels;
    recti rows; // in points
    std::vector<recti> dirty;
};

// The parts of the rectangles in the first rows that any of them reaches.
band first_band(std::span<const recti> dirty, recti view, int height)
{
    band first;
    first.rows = { view.x1, view.y2, view.x2, view.y2 };
    for (const recti& r : dirty)
        first.rows.y1 = std::min(first.rows.y1, r.y1);
    const recti reach{ view.x1, first.rows.y1, view.x2, first.rows.y1 + height };
    first.rows.y2 = first.rows.y1;
    for (const recti& r : dirty)
        if (intersects(r, reach))
        {
            first.dirty.push_back(intersect(r, reach));
            first.rows.y2 = std::max(first.rows.y2, first.dirty.back().y2);
        }
    return first;
}

// Paints the rectangles, which lie within the view, and has each band shown.
template <class Show>
void paint_bands(px_window_t* window, std::vector<recti> dirty, Show show)
{
    if (dirty.empty())
        return;
    const int scale = paint_scale(window);
    const recti view = view_bounds(window);
    const int width = view.width() * scale;
    // Enlarged, each pixel is blended with its neighbours, so all have to be there.
    const int height = is_enlarged(window) ? view.height() : std::max(int(band_size) / (width * scale), 1);
    while (!dirty.empty() && !window->closed)
    {
        band painted = first_band(dirty, view, height);
        const int rows = painted.rows.height() * scale;
        painted.pixels = { take_pixels(size_t(width) * rows), width, rows, width, painted.rows.y1 * scale };
        paint_window(window, painted.pixels, painted.dirty);
        if (!window->closed)
            show(painted);

        for (recti& r : dirty)
            r.y1 = std::max(r.y1, painted.rows.y2);
        std::erase_if(dirty, [](recti r) { return r.empty(); });
    }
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
    if (!g_shared_pixels || !view || !gdk_window_is_viewable(view) || is_enlarged(window) ||
        gdk_visual_get_depth(gdk_window_get_visual(toplevel)) != shared_pixels::depth)
        return std::nullopt;
    const int scale = paint_scale(window);
    int x = 0, y = 0;
    gdk_window_get_position(view, &x, &y);
    return x_target{ gdk_x11_window_get_xid(toplevel), { x * scale, y * scale } };
}

void send_band(const band& painted, int scale, const x_target& target)
{
    const vector2i size{ painted.pixels.width, painted.pixels.height };
    for (const recti& r : painted.dirty)
    {
        const int x = r.x1 * scale, y = (r.y1 - painted.rows.y1) * scale;
        g_shared_pixels->send(painted.pixels.pixels, size, { x, y, x + r.width() * scale, y + r.height() * scale },
                              target.drawable, { target.origin.x + x, target.origin.y + r.y1 * scale });
    }
}

void copy_band(const band& painted, int scale, bool transparent, cairo_t* screen)
{
    // Those who write pixels themselves leave any alpha behind, so an opaque window does not look at it.
    const cairo_surface_ptr picture =
        surface_over(painted.pixels, transparent ? CAIRO_FORMAT_ARGB32 : CAIRO_FORMAT_RGB24);
    cairo_surface_set_device_scale(picture.get(), scale, scale);
    cairo_save(screen);
    cairo_set_source_surface(screen, picture.get(), 0, 0);
    cairo_pattern_set_extend(cairo_get_source(screen), CAIRO_EXTEND_PAD);
    cairo_set_operator(screen, CAIRO_OPERATOR_SOURCE);
    cairo_rectangle(screen, painted.rows.x1, painted.rows.y1, painted.rows.width(), painted.rows.height());
    cairo_fill(screen);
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
    const int scale = paint_scale(window);
    cairo_surface_t* const surface = cairo_get_group_target(screen);
    cairo_surface_flush(surface);
    paint_bands(window, rects_to_paint(window, screen), [&](const band& painted) {
        if (const std::optional<x_target> target = target_of(screen, scale))
            send_band(painted, scale, *target);
        else
            copy_band(painted, scale, window->has(px_window_transparent), screen);
    });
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
        paint_bands(window, { dirty.begin(), dirty.end() },
                    [&](const band& painted) { send_band(painted, paint_scale(window), *target); });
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
