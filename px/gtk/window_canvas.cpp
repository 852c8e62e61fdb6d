#include "px/gtk/window_canvas.h"

#include "px/detail/texture_loader.h"
#include "px/gtk/pango_render_context.h"
#include "px/gtk/run_loop.h"
#include "px/paint_at_once.h"
#include "px/pixels.h"

#include <sys/mman.h>

#include <utility>

bool g_record_screen = false;

namespace
{

rect to_rect(recti r)
{
    return { double(r.x1), double(r.y1), double(r.x2), double(r.y2) };
}

// Areas may overlap, so each is painted with all that is dirty in it, whichever area that was put into.
void paint_area(px_window_t* window, px_pixel_buffer buffer, recti area, std::span<const recti> dirty)
{
    std::vector<rect> rects;
    for (const recti& r : dirty)
        if (intersects(r, area))
            rects.push_back(to_rect(intersect(r, area)));

    // The buffer may hold another window's pixels, which must not show through where the handler paints nothing.
    const int scale = paint_scale(window);
    const uint32_t blank = window->has(px_window_transparent) ? 0 : 0xFF000000;
    color_fill(buffer.at(area.x1 * scale, area.y1 * scale), buffer.stride, 0, 0, blank, area.width() * scale,
               area.height() * scale);

    const cairo_surface_ptr surface = surface_over(buffer, CAIRO_FORMAT_ARGB32);
    pango_render_context context(g_texture_loader, surface.get(), to_rect(area), scale);
    guarded([&] { window->handler->paint(&context, to_rect(area), rects.data(), int(rects.size())); });
}

// Those that are in view.
std::vector<recti> take_dirty_areas(px_window_t* window)
{
    std::vector<recti> areas = std::exchange(window->dirty_rects, {});
    if (window->closed)
        return {};
    for (recti& area : areas)
        area = g_record_screen ? view_bounds(window) : reach_of(window, area);
    std::erase_if(areas, [](recti area) { return area.empty(); });
    return areas;
}

} // namespace

void px_mark_rect_dirty(px_window_t* window, int x1, int y1, int x2, int y2)
{
    window->dirty_rects.push_back({ x1, y1, x2, y2 });
    request_pre_sleep();
}

void px_paint_rect_at_once(px_window_t* window, int x1, int y1, int x2, int y2)
{
    const recti area = reach_of(window, { x1, y1, x2, y2 });
    if (!window->closed && !area.empty() && !g_record_screen)
        window->canvas->paint_at_once({ &area, 1 });
}

void flush_dirty_rects(px_window_t* window)
{
    for (const recti& area : take_dirty_areas(window))
        window->canvas->invalidate(area);
}

void show_dirty_rects(px_window_t* window)
{
    std::vector<recti> areas;
    for (const recti& area : take_dirty_areas(window))
        add_paint_area(&areas, area);
    if (areas.empty() || window->canvas->paint_at_once(areas))
        return;
    for (const recti& area : areas)
        window->canvas->invalidate(area);
}

int paint_scale(px_window_t* window)
{
    return std::min(gtk_widget_get_scale_factor(window->view), 2);
}

recti reach_of(px_window_t* window, recti area)
{
    const recti view = view_bounds(window), inside = intersect(area, view);
    if (inside.empty() || gtk_widget_get_scale_factor(window->view) == paint_scale(window))
        return inside;
    return intersect({ inside.x1 - 1, inside.y1 - 1, inside.x2 + 1, inside.y2 + 1 }, view);
}

recti view_bounds(px_window_t* window)
{
    return { 0, 0, gtk_widget_get_allocated_width(window->view), gtk_widget_get_allocated_height(window->view) };
}

// In huge pages, where the system has them: touching thousands of small ones costs more than painting the frame.
pixel_memory allocate_pixels(size_t count)
{
    constexpr size_t huge_page = 2 << 20;
    const size_t size = count * sizeof(uint32_t);
    void* memory = nullptr;
    if (posix_memalign(&memory, huge_page, size) != 0)
        throw std::bad_alloc();
    madvise(memory, size, MADV_HUGEPAGE);
    return pixel_memory(static_cast<uint32_t*>(memory));
}

void paint_window(px_window_t* window, px_pixel_buffer buffer, std::span<const recti> dirty)
{
    std::vector<recti> areas;
    for (const recti& r : dirty)
        add_paint_area(&areas, r);
    for (const recti& area : areas)
        if (!window->closed)
            paint_area(window, buffer, area, dirty);
}
