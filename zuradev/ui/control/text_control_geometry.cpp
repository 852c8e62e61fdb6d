#include "zuradev/ui/control/text_control.h"

#include "ui/control/size_change.h"
#include "zuradev/ui/control/minimap_control.h"
#include "zuradev/ui/control/text_geometry.h"
#include "zuradev/ui/text/layout/unicode_font.h"
#include "zuradev/ui/text/view/text_buffer_view.h"

namespace
{

// Behind the longest line, when lines do not wrap.
constexpr double trailing_characters = 2;

// A colour is dark when red, green and blue are all below this.
constexpr float light_level = 0.5f;

bool wraps_at_view_width(const TextBufferView& view)
{
    return view.style().geometry.wordWrap && view.style().geometry.wrapWidth == 0;
}

double content_height(const TextBufferView& view)
{
    const double text = view.viewExtents().y;
    if (view.style().scrollPastEnd)
        return std::max(text - view.lineHeight() + view.viewport.height, 0.0);
    return view.viewport.height == 0 ? 0 : text;
}

} // namespace

point zuradev_text_control::text_origin() const
{
    const rect area = calculate_text_area(view, window_space_bounds());
    return { area.x1, area.y1 };
}

int64_t zuradev_text_control::window_to_position(point in_window) const
{
    return view->screenToPoint(in_window - text_origin());
}

point zuradev_text_control::position_to_window(int64_t position) const
{
    return text_origin() + view->viewToScreen(view->pointToView(position));
}

control_size zuradev_text_control::calculate_size()
{
    const double trailing = view->style().geometry.wordWrap ? 0 : trailing_characters * view->font()->maxCharWidth();
    const double width = calc_gutter_width(view) + view->viewExtents().x + trailing;
    return { .min = { 0, std::ceil(view->lineHeight()) },
             .preferred = { std::ceil(width), std::ceil(content_height(*view)) } };
}

void zuradev_text_control::on_viewport_changed(rect visible, rect destination)
{
    Viewport& viewport = view->viewport;
    const point before = { viewport.width, viewport.height };
    const point size = { std::max(visible.width() - calc_gutter_width(view), 0.0), visible.height() };
    const point origin = { visible.x1, visible.y1 }, target = { destination.x1, destination.y1 };
    if (size == before && origin == view->renderTranslation() && target == view->translation())
        return;

    viewport.width = size.x;
    viewport.height = size.y;
    view->wrapWidth(float(size.x));
    view->setRenderTranslation(origin, target);
    if (minimap)
        minimap->calculate_translation();

    const bool first = before == point{} && size != point{};
    if (first || size.y != before.y || (size.x != before.x && wraps_at_view_width(*view)))
        report_size_change(this);
    update_carets();
}

point zuradev_text_control::get_step_size()
{
    return { view->font()->emWidth(), view->lineHeight() };
}

bool zuradev_text_control::allow_horizontal_scrolling()
{
    return !wraps_at_view_width(*view);
}

bool zuradev_text_control::is_content_light()
{
    const fcolor background = view->style().background;
    return std::max({ background.r, background.g, background.b }) >= light_level;
}

bool zuradev_text_control::get_background_color(color* out)
{
    *out = color(view->style().background);
    return true;
}

void zuradev_text_control::on_scroll(point target, bool animate)
{
    // The text may have grown within the running command, and the scroller clamps to the size that it knows.
    report_size_change(this);
    // An animation is for the eye, which has to have seen where it begins.
    if (scroller_)
        scroller_->scroll_to(target, animate && painter.has_been_seen(), true);
    // Without a size there may be nothing to scroll yet. The first layout goes to the tracked position.
    if (view->viewport.height == 0)
        track_position(target);
}

void zuradev_text_control::check_for_changed_background_color()
{
    color background;
    get_background_color(&background);
    if (scroller_ && std::exchange(last_background, background) != background)
        scroller_->on_background_color_changed();
}
