#include "base/clock.h"
#include "px/detail/cairo_base_render_context.h"
#include "px/gtk/window_canvas.h"
#include "px/gtk/window_signals.h"
#include "px/main_queue.h"

namespace
{

constexpr int buffer_idle_ms = 1000;

// Frames are painted one at a time, so all windows can share one buffer.
pixel_memory g_pixel_buffer;
size_t g_pixel_buffer_length = 0;
uint64_t g_pixel_buffer_usage_count = 0; // frames since it was last free

void release_buffer_when_idle()
{
    px_set_timeout(
        [seen = g_pixel_buffer_usage_count] {
            if (g_pixel_buffer_usage_count != seen)
                return release_buffer_when_idle();
            g_pixel_buffer.reset();
            g_pixel_buffer_length = g_pixel_buffer_usage_count = 0;
        },
        buffer_idle_ms);
}

px_pixel_buffer buffer_for_frame(int width, int height)
{
    if (const size_t length = size_t(width) * height; g_pixel_buffer_length < length)
    {
        g_pixel_buffer = allocate_pixels(length);
        g_pixel_buffer_length = length;
    }
    if (++g_pixel_buffer_usage_count == 1)
        release_buffer_when_idle();
    return { g_pixel_buffer.get(), width, height, width };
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
    const recti view = view_bounds(window);
    const std::vector<recti> dirty = rects_to_paint(window, screen);
    if (dirty.empty())
        return;

    const px_pixel_buffer buffer = buffer_for_frame(view.width() * scale, view.height() * scale);
    paint_window(window, buffer, dirty);

    // Those who write pixels themselves leave any alpha behind, so an opaque window does not look at it.
    const cairo_surface_ptr picture =
        surface_over(buffer, window->has(px_window_transparent) ? CAIRO_FORMAT_ARGB32 : CAIRO_FORMAT_RGB24);
    cairo_surface_set_device_scale(picture.get(), scale, scale);
    cairo_save(screen);
    cairo_set_source_surface(screen, picture.get(), 0, 0);
    cairo_pattern_set_extend(cairo_get_source(screen), CAIRO_EXTEND_PAD);
    cairo_set_operator(screen, CAIRO_OPERATOR_SOURCE);
    cairo_paint(screen);
    cairo_restore(screen);
    g_last_time_draw_finished = timestamp_now();
}

class cairo_canvas final : public window_canvas
{
public:
    explicit cairo_canvas(px_window_t* window) : view(window->view)
    {
        connect_signal(window, view, "draw", [window](cairo_t* screen) {
            draw(window, screen);
            return true;
        });
    }

    void invalidate(recti area) override
    {
        gtk_widget_queue_draw_area(view, area.x1, area.y1, area.width(), area.height());
    }

private:
    GtkWidget* const view;
};

} // namespace

std::unique_ptr<window_canvas> make_cairo_canvas(px_window_t* window)
{
    return std::make_unique<cairo_canvas>(window);
}
