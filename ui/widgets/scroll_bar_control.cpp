#include "ui/widgets/scroll_bar_control.h"

#include "px/system_services.h"
#include "ui/control/meta_class.h"
#include "ui/control/size_change.h"
#include "ui/widgets/drag_events.h"
#include "ui/window/window.h"

// The source's numbers and the bar's, along the bar. Without a source the former are 0.
struct scroll_bar_control::track
{
    double overflow() const { return std::max(0.0, range - view); }
    double limit(double puck_length) const { return std::min(length, std::max(least_puck_length, puck_length)); }
    // The puck is to the track what the view is to the content.
    double proportional_length() const { return range != 0 ? view / range * length : 0; }

    // It shrinks while the position lies outside the range.
    double puck_length() const
    {
        const double outside = std::max({ -position, position - range, 0.0 });
        return limit(proportional_length() * (view > 0 ? 1 - outside / view : 1));
    }

    double puck_offset() const
    {
        return overflow() > 0 ? std::clamp(position, 0.0, overflow()) / overflow() * (length - puck_length()) : 0;
    }

    double length;
    double least_puck_length;
    double view = 0;
    double range = 0;
    double position = 0;
};

// From the press on a puck to the release. Escape puts the content back.
class scroll_bar_control::puck_drag_handler final : public drag_handler
{
public:
    puck_drag_handler(scroll_bar_control* bar, point press_point)
        : bar(bar), start_position(bar->source()->get_position(true)), press_point(press_point)
    {}

    drag_result handle_event(const px_event_t* event) override
    {
        if (!bar->source() || is_release(event))
            return drag_result::finished;
        if (is_escape_press(event))
        {
            bar->source()->set_scroll_position(start_position, true);
            return drag_result::finished;
        }
        if (event->type == px_event_type::mouse_motion)
            follow({ event->mouse_motion.x, event->mouse_motion.y });
        return drag_result::handled;
    }

private:
    void follow(point mouse)
    {
        const double moved = bar->along(mouse - press_point) * bar->position_adjust_factor();
        bar->request_position(bar->along(start_position) + moved, false);
    }

    const SP<scroll_bar_control> bar;
    const point start_position;
    const point press_point;
};

const meta_class* puck_control::class_get_class()
{
    static const meta_class meta("puck_control", {}, button_control::class_get_class());
    return &meta;
}

bool puck_control::handle_event(const px_event_t* event)
{
    if (event->type != px_event_type::mouse_button)
        return button_control::handle_event(event);
    if (get_opacity() <= 0)
        return false;
    if (event->mouse_button.action == px_button_action_t::single_click && bar())
        bar()->drag_puck({ event->mouse_button.x, event->mouse_button.y });
    return true;
}

bool puck_control::mouse_enter()
{
    if (bar())
        bar()->report_pointer(true);
    return false;
}

bool puck_control::mouse_exit()
{
    if (bar())
        bar()->report_pointer(false);
    return false;
}

bool puck_control::calculate_cursor(point position, px_cursor_t* cursor)
{
    return get_opacity() > 0 && control::calculate_cursor(position, cursor);
}

scroll_bar_control* puck_control::bar() const
{
    return dynamic_cast<scroll_bar_control*>(parent());
}

scroll_bar_control::scroll_bar_control(scroll_data_source* source, scroll_bar_orientation orientation)
    : orientation(orientation), source_(source), puck_(new puck_control)
{
    source->add_subscriber(this);
    add_child(puck_);
    reshape_puck();
    if (orientation == scroll_bar_orientation::horizontal)
    {
        puck_->add_state(state_horizontal, true);
        add_state(state_horizontal, true);
    }
}

scroll_bar_control::~scroll_bar_control()
{
    if (source_)
        source_->remove_subscriber(this);
}

const meta_class* scroll_bar_control::class_get_class()
{
    static const meta_class meta("scroll_bar_control", {}, themed_control::class_get_class());
    return &meta;
}

void scroll_bar_control::calculate_bounds()
{
    const point size = calculate_size().min;
    set_bounds({ 0, 0, size.x, size.y });
}

double scroll_bar_control::position_adjust_factor() const
{
    const track t = measure_track();
    const double way = t.length - t.limit(t.proportional_length());
    return way > 0 ? t.overflow() / way : 0;
}

control_size scroll_bar_control::calculate_size()
{
    const control_size inner = puck_->calculate_size();
    return { .min = inner.min + margin_size(), .preferred = inner.preferred + margin_size() };
}

void scroll_bar_control::on_layout()
{
    themed_control::on_layout();
    reshape_puck();
}

void scroll_bar_control::on_child_size_dirty(control* child)
{
    if (child == puck_)
        report_size_change(this);
}

bool scroll_bar_control::handle_event(const px_event_t* event)
{
    const px_mouse_button_event_t& mouse = event->mouse_button;
    if (event->type != px_event_type::mouse_button || mouse.button != px_button_t::left || get_opacity() <= 0)
        return false;
    return is_release(event) || click_track(mouse);
}

bool scroll_bar_control::mouse_enter()
{
    report_pointer(true);
    return true;
}

bool scroll_bar_control::mouse_exit()
{
    report_pointer(false);
    return true;
}

bool scroll_bar_control::calculate_cursor(point position, px_cursor_t* cursor)
{
    return get_opacity() > 0 && control::calculate_cursor(position, cursor);
}

scroll_bar_control::track scroll_bar_control::measure_track() const
{
    track t{ along({ bounds().width(), bounds().height() }), along(puck_->margin_size()) };
    if (source_)
    {
        t.view = along(source_->get_view_size());
        t.range = along(source_->get_range());
        t.position = along(source_->get_position(true));
    }
    return t;
}

void scroll_bar_control::reshape_puck()
{
    const track t = measure_track();
    const double start = t.puck_offset(), end = start + t.puck_length();
    puck_->set_bounds(orientation == scroll_bar_orientation::vertical ? rect{ 0, start, bounds().width(), end }
                                                                      : rect{ start, 0, end, bounds().height() });
}

bool scroll_bar_control::click_track(const px_mouse_button_event_t& press)
{
    const track t = measure_track();
    const double spot = along(to_local({ press.x, press.y }));
    const bool before_puck = spot < t.puck_offset();
    if (!before_puck && spot < t.puck_offset() + t.puck_length())
        return false;

    if (px_scroll_by_pages() != bool(press.modifiers & px_modifier_alt))
        request_position(t.position + (before_puck ? -t.view : t.view), true);
    else
        request_position(position_adjust_factor() * std::floor(spot) - t.view / 2, true);
    return true;
}

void scroll_bar_control::drag_puck(point press_point)
{
    if (get_window() && source_)
        get_window()->begin_drag(new puck_drag_handler(this, press_point));
}

void scroll_bar_control::request_position(double position, bool animate)
{
    if (!source_)
        return;
    point wanted = source_->get_position(true);
    (orientation == scroll_bar_orientation::vertical ? wanted.y : wanted.x) =
        std::clamp(position, 0.0, measure_track().overflow());
    source_->set_scroll_position(wanted, animate);
}

void scroll_bar_control::report_pointer(bool entered)
{
    if (source_)
        source_->mouse_enter_exit_scroll_bar(this, entered);
}
