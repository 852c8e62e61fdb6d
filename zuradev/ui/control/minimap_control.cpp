#include "zuradev/ui/control/minimap_control.h"

#include "px/event.h"
#include "px/render_context.h"
#include "ui/control/properties.h"
#include "ui/window/window.h"
#include "zuradev/ui/control/minimap_drag_handler.h"
#include "zuradev/ui/control/text_control.h"
#include "zuradev/ui/control/text_geometry.h"
#include "zuradev/ui/control/view_setting.h"
#include "zuradev/ui/text/buffer/text_buffer.h"
#include "zuradev/ui/text/editing/show_in_view.h"
#include "zuradev/ui/text/render/fingerprint_canvas.h"
#include "zuradev/ui/text/render/px_canvas.h"

namespace
{

constexpr float points_per_line = 2;
constexpr double max_width = 150;
constexpr int width_approximations = 10;
constexpr double min_scroll_range = 0.001;

property_map create_meta_class()
{
    using self = zuradev_minimap_control;
    property_map map = create_property_map();
    add_property<self>(&map, "viewport_color", &self::get_viewport_color, &self::set_viewport_color);
    return map;
}

void draw_outline(px_render_context* context, rect box, color ink)
{
    context->draw_rect({ box.x1, box.y1, box.x2, box.y1 + 1 }, ink);
    context->draw_rect({ box.x1, box.y2 - 1, box.x2, box.y2 }, ink);
    context->draw_rect({ box.x1, box.y1, box.x1 + 1, box.y2 }, ink);
    context->draw_rect({ box.x2 - 1, box.y1, box.x2, box.y2 }, ink);
}

} // namespace

zuradev_minimap_control::zuradev_minimap_control(SP<TextBufferView> shown)
    : text_view(std::move(shown)), view(text_view->buffer()->addView(g_canvas)),
      changes(*this, *view->buffer(), [this] { return take_fingerprint(); })
{
    set_theme_class_name("minimap_control");
    view->useSelectionFrom(text_view);
    match_text_view();

    const auto changed = [this] { mark_changes_dirty(); };
    view->buffer()->addFileLoadedCallback(this, changed, false);
    view->buffer()->addModifiedCallback(this, changed);
    view->buffer()->addSelectionModifiedCallback(this, changed);
    view->addFoldsChangedCallback(this, changed);
    view->addSettingsChangedCallback(this, [this] { calculate_translation(); });
}

zuradev_minimap_control::~zuradev_minimap_control()
{
    view->buffer()->clearCallbacksByTag(this);
    view->clearCallbacksByTag(this);
    if (text_view->control && text_view->control->minimap == this)
        text_view->control->minimap = nullptr;
}

const meta_class* zuradev_minimap_control::class_get_class()
{
    static const meta_class meta("zuradev_minimap_control", create_meta_class(), control::class_get_class());
    return &meta;
}

void zuradev_minimap_control::calculate_translation()
{
    match_text_view();
    const point offset = wanted_translation();
    view->setRenderTranslation(offset, offset);
    mark_dirty();
}

point zuradev_minimap_control::wanted_translation() const
{
    const double range = text_view->viewExtents().y - text_view->viewport.height;
    const double shown = range < min_scroll_range ? 0 : std::min(text_view->renderTranslation().y / range, 1.0);
    const double overflow = std::max(content_height() - bounds().height(), 0.0);
    return { 0, std::floor(overflow * shown) };
}

rect zuradev_minimap_control::viewport_box() const
{
    const interval2d shown = text_view->viewArea();
    const point from = view->viewToScreen({ shown.x0, shown.y0 }) - view->renderTranslation();
    const point to = view->viewToScreen({ shown.x1, shown.y1 }) - view->renderTranslation();
    return { std::floor(from.x), std::floor(from.y), std::floor(to.x), std::floor(to.y) };
}

double zuradev_minimap_control::content_height() const
{
    return view->viewToScreen(view->viewExtents()).y;
}

void zuradev_minimap_control::set_viewport_color(color fill)
{
    if (std::exchange(viewport_color, fill) != fill)
        mark_dirty();
}

control_size zuradev_minimap_control::calculate_size()
{
    if (!parent())
        return {};
    const double available = parent()->bounds().width() - calc_gutter_width(text_view);
    const double zoom = text_view->lineHeight() / points_per_line;
    double width = 0;
    for (int i = 0; i < width_approximations; i++)
        width = std::clamp(std::floor((available - width) / zoom), 0.0, max_width);
    return { .preferred = { width, 0 } };
}

void zuradev_minimap_control::on_layout()
{
    view->viewport.width = bounds().width();
    view->viewport.height = bounds().height();
    calculate_translation();
}

// An edit of text that is out of sight moves nothing but the miniature.
void zuradev_minimap_control::before_paint()
{
    if (!view->buffer()->isReading() && wanted_translation() != view->renderTranslation())
        calculate_translation();
    changes.compare();
}

void zuradev_minimap_control::draw(px_render_context* context, rect area)
{
    match_text_view();
    changes.painted();
    context->draw_rect(area, color(view->style().background));
    if (view->buffer()->isReading())
        return;

    const px_canvas::Loan loan(g_canvas, context, 1 / view->zoomLevel());
    view->draw(g_canvas, is_active(), {});
    if (has_viewport_box())
        draw_viewport_box(context);
}

bool zuradev_minimap_control::handle_event(const px_event_t* event)
{
    const px_mouse_button_event_t& press = event->mouse_button;
    if (event->type != px_event_type::mouse_button || press.button != px_button_t::left ||
        press.action == px_button_action_t::released)
        return false;

    const point at = to_local({ press.x, press.y });
    if (!viewport_box().contains(at) && view_setting(text_view, "minimap_scroll_to_clicked_text", true))
        translateViewToShowPointAtCenter(text_view, view->screenToPoint(at + view->translation()));
    else if (get_window())
        get_window()->begin_drag(make_sp<minimap_drag_handler>(this, at));
    return true;
}

// With the same width the two views share one layout.
void zuradev_minimap_control::match_text_view()
{
    view->wrapWidth(text_view->wrapWidth());
    view->viewport.zoomLevel = text_view->lineHeight() / points_per_line;
}

// Over an empty document it would look like text.
bool zuradev_minimap_control::has_viewport_box() const
{
    return view->buffer()->size() > 0;
}

bool zuradev_minimap_control::is_active() const
{
    return text_view->control && text_view->control->has_input_focus();
}

// The fill reaches the right edge, and leaves out its four corner pixels.
void zuradev_minimap_control::draw_viewport_box(px_render_context* context) const
{
    const auto [left, top, right, bottom] = viewport_box();
    const double edge = bounds().width();
    context->draw_rect({ left + 1, top, edge - 1, top + 1 }, viewport_color);
    context->draw_rect({ left, top + 1, edge, bottom - 1 }, viewport_color);
    context->draw_rect({ left + 1, bottom - 1, edge - 1, bottom }, viewport_color);
    if (view->style().drawMinimapBorder)
        draw_outline(context, { left, top, text_view->renderTranslation().x == 0 ? edge : right, bottom },
                     color(view->style().minimapBorder));
}

// Whatever moves the box or changes the background repaints everything by itself.
Fingerprint zuradev_minimap_control::take_fingerprint()
{
    match_text_view();
    FingerprintCanvas canvas(g_canvas, local_bounds(), 0, 1 / view->zoomLevel());
    for (const double number : { view->renderTranslation().y, double(has_viewport_box()) })
        canvas.dependOn(number);
    view->draw(&canvas, is_active(), {});
    return canvas.finish();
}
