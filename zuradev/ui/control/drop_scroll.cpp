#include "zuradev/ui/control/drop_scroll.h"

#include "base/clock.h"
#include "zuradev/ui/control/text_control.h"
#include "zuradev/ui/control/text_geometry.h"
#include "zuradev/ui/text/view/text_buffer_view.h"

namespace
{

constexpr char animation_name[] = "drop_scroll";

constexpr double rows_per_second = 20;
// A pointer that is only on its way elsewhere scrolls nothing.
constexpr double delay_seconds = 0.2;

double direction(double at, double low, double high, double band)
{
    return at < low + band ? -1 : at >= high - band ? 1 : 0;
}

class drop_scroll final : public control_animation
{
public:
    explicit drop_scroll(zuradev_text_control& control) : control(control) {}

    const_substring get_name() const override { return animation_name; }

    bool advance_time(double now) override
    {
        const std::optional<point> pointer = control.drop_point();
        const point towards = pointer ? directions(*pointer) : point{};
        if (towards == point{})
            return false;
        if (const double seconds = now - last; seconds > 0)
        {
            last = now;
            const double distance = seconds * rows_per_second * control.view->lineHeight();
            scroll_by({ towards.x * distance, towards.y * distance });
        }
        return true;
    }

private:
    point directions(point pointer) const
    {
        rect seen = control.clipped_window_space_bounds();
        seen.x1 += calc_gutter_width(control.view);
        const double band = control.view->lineHeight();
        return { direction(pointer.x, seen.x1, seen.x2, band), direction(pointer.y, seen.y1, seen.y2, band) };
    }

    void scroll_by(point distance)
    {
        TextBufferView& view = *control.view;
        const point target = view.translation() + distance, maximum = view.maximumTranslation();
        const double x = control.allow_horizontal_scrolling() ? std::clamp(target.x, 0.0, maximum.x) : 0;
        view.setTranslation({ std::round(x), std::round(std::clamp(target.y, 0.0, maximum.y)) }, false);
    }

    zuradev_text_control& control;
    double last = time_now_seconds() + delay_seconds;
};

} // namespace

void scroll_for_drop(zuradev_text_control& control)
{
    if (!control.find_animation(animation_name))
        control.add_animation(std::make_unique<drop_scroll>(control));
}
