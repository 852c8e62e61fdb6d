#include "ui/widgets/scroll_area_control.h"

#include "base/clock.h"
#include "px/event.h"
#include "ui/control/properties.h"
#include "ui/control/scroll_animation.h"
#include "ui/control/size_change.h"
#include "ui/widgets/scroll_bars.h"
#include "ui/window/window.h"

namespace
{

// Content that wraps may want a bar just as long as it has none.
constexpr int max_layout_passes = 8;

rect rect_at(point origin, point size)
{
    return { origin.x, origin.y, origin.x + size.x, origin.y + size.y };
}

point size_of(rect r)
{
    return { r.width(), r.height() };
}

double clamp_on_axis(double position, double range, double view)
{
    return std::floor(std::min(std::max(range - view, 0.0), std::max(position, 0.0)));
}

double reveal_on_axis(double position, double view, double start, double end)
{
    if (position > start)
        return start;
    if (position < start && end > position + view)
        return std::min(end - view, start);
    return position;
}

point wheel_distance(const px_scroll_event_t& wheel, point view, point step)
{
    point pages{ wheel.page_dx, wheel.page_dy }, steps{ wheel.step_dx, wheel.step_dy };
    point pixels{ wheel.pixel_dx, wheel.pixel_dy };
    if (wheel.modifiers == px_modifier_shift && wheel.line_dy != 0 && wheel.line_dx == 0)
        for (point* delta : { &pages, &steps, &pixels })
            std::swap(delta->x, delta->y);
    return { view.x * pages.x + step.x * steps.x + pixels.x, view.y * pages.y + step.y * steps.y + pixels.y };
}

property_map create_meta_class()
{
    using self = scroll_area_control;
    property_map map = create_property_map();
    add_property<self>(&map, "overlay", &self::get_overlay, &self::set_overlay);
    return map;
}

} // namespace

// Clips the content, and tells the area when its size changes.
class scroll_area_control::viewport_control final : public control
{
public:
    explicit viewport_control(SP<control> shown) : content(std::move(shown)) { add_child(content); }

    // Others may hold the content for longer.
    ~viewport_control() override
    {
        if (auto* target = dynamic_cast<scroll_target*>(content.get()))
            target->setup_scrolling(nullptr);
    }

    void on_child_size_dirty(control*) override
    {
        if (parent())
            static_cast<scroll_area_control*>(parent())->on_preferred_size_changed();
    }

private:
    const SP<control> content;
};

// Each has an animation of its own.
struct scroll_area_control::axis
{
    static const axis both[2];

    const char* animation;
    double point::*coordinate;
};

const scroll_area_control::axis scroll_area_control::axis::both[2] = { { "scrollx", &point::x },
                                                                       { "scrolly", &point::y } };

scroll_area_control::scroll_area_control(SP<control> shown, scroll_target* target)
    : content(shown.get()), target(target), viewport(new viewport_control(std::move(shown))),
      bars(std::make_unique<scroll_bars>(this, this))
{
    add_child(viewport);
    target->setup_scrolling(this);
}

scroll_area_control::~scroll_area_control() = default;

const meta_class* scroll_area_control::class_get_class()
{
    static const meta_class meta("scroll_area_control", create_meta_class(), control::class_get_class());
    return &meta;
}

void scroll_area_control::set_header_control(control_side side, SP<control> header)
{
    control*& slot = headers[size_t(side)];
    if (header == slot)
        return;
    if (control* old = std::exchange(slot, header.get()))
        remove_child(old);
    if (header)
        add_child(std::move(header));
    request_layout();
}

void scroll_area_control::set_overlay(bool on)
{
    if (on == get_overlay())
        return;
    bars->set_overlay(on);
    request_layout();
}

bool scroll_area_control::get_overlay() const
{
    return bars->is_overlay();
}

void scroll_area_control::set_wanted_bars(bool vertical, bool horizontal)
{
    if (vertical == want_vertical_bar && horizontal == want_horizontal_bar)
        return;
    want_vertical_bar = vertical;
    want_horizontal_bar = horizontal;
    request_layout();
}

void scroll_area_control::flash_scroll_bars()
{
    bars->flash();
}

double scroll_area_control::get_vertical_scrollbar_width() const
{
    return bars->vertical_width();
}

double scroll_area_control::force_get_vertical_scrollbar_width()
{
    return bars->thickness().x;
}

point scroll_area_control::clamp_scroll_position(point position)
{
    const point range = get_range(), view = get_view_size();
    return { target->allow_horizontal_scrolling() ? clamp_on_axis(position.x, range.x, view.x) : 0,
             target->allow_vertical_scrolling() ? clamp_on_axis(position.y, range.y, view.y) : 0 };
}

void scroll_area_control::scroll_to(point position, bool animate, bool clamp)
{
    if (clamp)
        position = clamp_scroll_position(position);
    if (!std::isfinite(position.x) || !std::isfinite(position.y))
        return;

    animate = animate && get_window();
    if (animate)
        bars->flash();
    if (animate && smooth_scrolling && smooth_scroll_enabled())
    {
        for (const axis& along : axis::both)
            animate_scroll(along, position, clamp);
        return;
    }
    for (const axis& along : axis::both)
        clear_animation(along.animation);
    scroll_to_impl(position, false);
}

void scroll_area_control::reveal(rect area, bool animate)
{
    const point from = get_position(false), view = get_view_size();
    scroll_to({ reveal_on_axis(from.x, view.x, area.x1, area.x2), reveal_on_axis(from.y, view.y, area.y1, area.y2) },
              animate, true);
}

point scroll_area_control::get_position(bool current)
{
    point position = point{} - point{ content->bounds().x1, content->bounds().y1 };
    if (current)
        return position;
    for (const axis& along : axis::both)
        if (const scroll_animation* scroll = running_scroll(along))
            position.*along.coordinate = scroll->get_target();
    return position;
}

point scroll_area_control::get_range()
{
    return size_of(content->bounds());
}

point scroll_area_control::get_view_size()
{
    return size_of(viewport->bounds());
}

void scroll_area_control::mouse_enter_exit_scroll_bar(control* bar, bool entered)
{
    bars->enter_exit_bar(bar, entered);
}

void scroll_area_control::on_layout()
{
    for (int pass = 0; pass < max_layout_passes && layout_state != layout_phase::running; pass++)
    {
        layout_state = layout_phase::running;
        run_layout();
    }
    layout_state = layout_phase::idle;
}

void scroll_area_control::on_child_size_dirty(control* child)
{
    if (bars->is_bar(child))
        request_layout();
}

void scroll_area_control::on_window_changed()
{
    bars->set_window(get_window());
}

bool scroll_area_control::handle_event(const px_event_t* event)
{
    if (event->type == px_event_type::mouse_motion)
        bars->on_mouse_motion();
    if (event->type != px_event_type::scroll)
        return false;
    // With other modifiers the wheel is the mouse bindings'.
    if ((event->scroll.modifiers & ~px_modifier_shift) && !(get_window() && get_window()->is_dragging()))
        return false;
    on_wheel(event->scroll);
    return true;
}

void scroll_area_control::on_wheel(const px_scroll_event_t& wheel)
{
    // A touchpad is smooth by itself.
    const bool animate = wheel.pixel_dx == 0 && wheel.pixel_dy == 0 && !wheel.no_animation;
    if (const point distance = wheel_distance(wheel, get_view_size(), get_step_size()); distance != point{})
        scroll_by(distance, animate);

    if (wheel.phase == px_scroll_phase::began)
        bars->enter_exit_scroll_action(true);
    else if (wheel.phase == px_scroll_phase::ended || wheel.phase == px_scroll_phase::cancelled)
        bars->enter_exit_scroll_action(false);
}

scroll_animation* scroll_area_control::running_scroll(const axis& along) const
{
    return static_cast<scroll_animation*>(find_animation(along.animation));
}

void scroll_area_control::animate_scroll(const axis& along, point to, bool clamp)
{
    const point from = get_position(true);
    const double start = from.*along.coordinate, end = to.*along.coordinate;
    // Both axes take their speed from the whole way, so that a diagonal move runs as one.
    const double speed = length(to - from);
    const auto move = [this, &along, clamp](double coordinate) {
        point position = get_position(true);
        position.*along.coordinate = coordinate;
        scroll_to_impl(position, clamp);
    };
    if (scroll_animation* scroll = running_scroll(along))
        scroll->target(end, speed, start);
    else if (start != end)
        add_animation(std::make_unique<scroll_animation>(along.animation, time_now_seconds(), end, speed, start, move));
}

void scroll_area_control::scroll_to_impl(point position, bool clamp)
{
    if (clamp)
        position = clamp_scroll_position(position);
    if (position == get_position(true))
        return;
    target->track_position(position);
    content->set_position(point{} - position);
    announce_position();
}

void scroll_area_control::announce_position()
{
    const point position = get_position(true), view = get_view_size();
    point destination = position;
    for (const axis& along : axis::both)
        if (const scroll_animation* scroll = running_scroll(along))
            destination.*along.coordinate = std::floor(scroll->get_target());
    target->on_viewport_changed(rect_at(position, view), rect_at(destination, view));
    notify_subscribers();
}

void scroll_area_control::request_layout()
{
    if (layout_state == layout_phase::idle)
        mark_layout_dirty();
    else
        layout_state = layout_phase::repeat;
}

void scroll_area_control::run_layout()
{
    if (!content_size)
        content_size = content->calculate_size();
    const point preferred = content_size->preferred;
    const auto bars_for = [&](point room) -> scroll_bars::choice {
        if (!show_scroll_bars)
            return {};
        return { want_vertical_bar && target->allow_vertical_scrolling() &&
                     (preferred.y > room.y || (always_show_vertical_bar && !get_overlay())),
                 want_horizontal_bar && target->allow_horizontal_scrolling() &&
                     (preferred.x > room.x || (always_show_horizontal_bar && !get_overlay())) };
    };
    const auto room_of = [&](scroll_bars::choice shown) {
        const point thickness = shown.any() && !get_overlay() ? bars->thickness() : point{};
        return point{ shown.vertical ? thickness.x : 0, shown.horizontal ? thickness.y : 0 };
    };

    // One bar may make the other necessary.
    const rect free = room_within_headers();
    const scroll_bars::choice shown = bars_for(size_of(free) - room_of(bars_for(size_of(free))));
    const point taken = room_of(shown);
    bars->show(shown);
    if (shown.any())
        apply_background_color_tint();

    const bool keeps_end = follows_end();
    viewport->set_bounds(rect_at({ free.x1, free.y1 }, size_of(free) - taken));
    place_headers(rect_at({}, size_of(bounds()) - taken));

    // The position is clamped against the content's new size.
    point tracked = target->get_tracked_position();
    if (keeps_end)
        tracked.y = end_position();
    place_content(get_position(true));
    if (const point position = clamp_scroll_position(tracked); !std::isnan(position.x + position.y))
        place_content(position);
    announce_position();
}

rect scroll_area_control::room_within_headers() const
{
    const auto size = [this](control_side side) {
        control* header = headers[size_t(side)];
        return header ? header->calculate_size().preferred : point{};
    };
    return { size(control_side::left).x, size(control_side::top).y, bounds().width() - size(control_side::right).x,
             bounds().height() - size(control_side::bottom).y };
}

// Between the viewport and the outer rectangle. Each corner goes to the side that comes first.
void scroll_area_control::place_headers(rect outer)
{
    const rect inner = viewport->bounds();
    const rect places[] = {
        { outer.x1, outer.y1, inner.x1, outer.y2 },
        { inner.x1, outer.y1, outer.x2, inner.y1 },
        { inner.x2, inner.y1, outer.x2, outer.y2 },
        { inner.x1, inner.y2, inner.x2, outer.y2 },
    };
    for (size_t side = 0; side < headers.size(); side++)
        if (headers[side])
            headers[side]->set_bounds(places[side]);
}

// It is never smaller than the view.
void scroll_area_control::place_content(point position)
{
    const point view = get_view_size(), preferred = content_size->preferred;
    content->set_bounds(rect_at(point{} - position, { std::max(view.x, preferred.x), std::max(view.y, preferred.y) }));
}

void scroll_area_control::on_preferred_size_changed()
{
    const control_size size = content->calculate_size();
    const point tracked = target->get_tracked_position(), current = get_position(true);
    const bool keeps_end = follows_end();
    const bool is_same = content_size && content_size->preferred == size.preferred;
    const bool needs_other_room = content_size && content_size->min != size.min;
    content_size = size;
    // More or less to scroll is no matter for whoever places the area.
    if (needs_other_room)
        report_size_change(this);

    point position = tracked;
    if (stick_to_top && current.y == 0)
        position.y = 0;
    else if (keeps_end)
        position.y = end_position();
    // The layout goes back to the tracked position.
    if (position != tracked)
        target->track_position(position);

    if (is_same && position == current)
        return;
    place_content(position);
    request_layout();
}

// A view at the very top counts as that, also when all of the content is in sight.
bool scroll_area_control::follows_end()
{
    const double top = get_position(true).y;
    return stick_to_bottom && content_size && !(stick_to_top && top == 0) && top == end_position();
}

double scroll_area_control::end_position() const
{
    return std::max(std::floor(content_size->preferred.y - viewport->bounds().height()), 0.0);
}

void scroll_area_control::apply_background_color_tint()
{
    color background = opaque_white;
    target->get_background_color(&background);
    bars->set_background(background, target->is_content_light());
}
