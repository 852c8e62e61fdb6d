#include "px/gtk/window_cursor.h"

#include "px/detail/cairo_base_render_context.h"
#include "px/gtk/window_pointer.h"

#include <map>

namespace
{

const px_window_t* g_last_mouse_moved_window = nullptr;

GdkCursor* make_light_ibeam()
{
    constexpr int side = 16;
    constexpr point hot_spot{ 4, 5 };
    // '#' is white, and '+' its softened edge.
    constexpr std::string_view rows[side] = {
        " ##+ +##", "   +#+", "    #", "    #", "    #", "    #", "    #",  "    #",
        "   ###",   "    #",  "    #", "    #", "    #", "    #", "   +#+", " ##+ +##",
    };

    uint32_t pixels[side][side] = {};
    for (int y = 0; y < side; y++)
        std::ranges::transform(rows[y], pixels[y], [](char c) {
            return c == '#' ? 0xFFFFFFFF : c == '+' ? 0x80808080 : 0;
        });
    const cairo_surface_ptr image = surface_over({ pixels[0], side, side, side }, CAIRO_FORMAT_ARGB32);
    return gdk_cursor_new_from_surface(gdk_display_get_default(), image.get(), hot_spot.x, hot_spot.y);
}

GdkCursor* named_cursor(const char* name)
{
    static auto& made = *new std::map<std::string_view, GdkCursor*>;
    const auto [entry, is_new] = made.try_emplace(name);
    if (is_new)
        entry->second = gdk_cursor_new_from_name(gdk_display_get_default(), name);
    return entry->second;
}

GdkCursor* cursor_for(px_cursor_t shape)
{
    switch (shape)
    {
    case px_cursor_arrow: return named_cursor("default");
    case px_cursor_ibeam: return named_cursor("text");
    case px_cursor_ibeam_inverse:
    {
        static GdkCursor* const g_ibeam_inverse = make_light_ibeam();
        return g_ibeam_inverse;
    }
    case px_cursor_resize_left: return named_cursor("w-resize");
    case px_cursor_resize_right: return named_cursor("e-resize");
    case px_cursor_resize_left_right: return named_cursor("ew-resize");
    case px_cursor_resize_up: return named_cursor("n-resize");
    case px_cursor_resize_down: return named_cursor("s-resize");
    case px_cursor_resize_up_down: return named_cursor("ns-resize");
    }
    return named_cursor("grab");
}

} // namespace

window_cursor::~window_cursor()
{
    if (g_last_mouse_moved_window == window)
        g_last_mouse_moved_window = nullptr;
}

void window_cursor::set(px_cursor_t explicit_shape)
{
    automatic = false;
    show(explicit_shape, hidden);
}

void window_cursor::reset()
{
    automatic = true;
    show(automatic_shape(), hidden);
}

void window_cursor::pointer_is_over()
{
    g_last_mouse_moved_window = window;
}

void window_cursor::after_event()
{
    if (automatic && g_last_mouse_moved_window == window)
        reset();
}

void window_cursor::hide()
{
    show(shape, true);
}

void window_cursor::unhide()
{
    show(shape, false);
}

px_cursor_t window_cursor::automatic_shape() const
{
    const point position = window->pointer->position();
    const point pixel{ std::trunc(position.x), std::trunc(position.y) };
    std::optional<px_cursor_t> found;
    for (const px_tracking_rect_t& tracked : tracking_rects)
        if (tracked.area.contains(pixel))
            found = combine_cursor(found.value_or(px_cursor_arrow), tracked.cursor);
    return found ? *found : window->handler->calculate_cursor(pixel);
}

void window_cursor::show(px_cursor_t new_shape, bool new_hidden)
{
    shape = new_shape;
    hidden = new_hidden;
    GdkCursor* cursor = hidden ? named_cursor("none") : cursor_for(shape);
    if (GdkWindow* view = gtk_widget_get_window(window->view); view && cursor != shown)
        gdk_window_set_cursor(view, shown = cursor);
}

void px_set_tracking_rects(px_window_t* window, const px_tracking_rect_t* rects, int count)
{
    window->cursor->set_tracking_rects({ rects, rects + count });
}

void px_set_cursor(px_window_t* window, px_cursor_t cursor)
{
    window->cursor->set(cursor);
}

void px_reset_cursor(px_window_t* window)
{
    if (const window_share open = if_open(window->weak_from_this()))
        window->cursor->reset();
}
