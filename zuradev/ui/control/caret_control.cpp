#include "zuradev/ui/control/caret_control.h"

#include "px/render_context.h"
#include "zuradev/ui/text/render/view_style.h"

#include <numbers>

namespace
{

constexpr char animation_name[] = "caret";

// A caret that fades stands still for that long after it has moved.
constexpr double fade_delay = 0.25;
constexpr uint8_t alpha_step = 16;

// From 0, fully there, to 1, at a fraction of the period.
double absence(CaretStyle style, double fraction)
{
    if (style == CaretStyle::Blink)
        return fraction < 0.5 ? 0 : 1;
    const double swell = (std::exp(std::sin(fraction * std::numbers::pi)) - 1) / (std::numbers::e - 1);
    return style == CaretStyle::Smooth && swell >= 0.5 ? 1 - (1 - swell) * (1 - swell) : swell * swell;
}

} // namespace

bool caret_blink::moves() const
{
    return period > 0 && style != CaretStyle::Solid;
}

uint8_t caret_blink::calculate_alpha(double now) const
{
    const double elapsed = now - phase_start - (style == CaretStyle::Blink ? 0 : fade_delay);
    if (!moves() || elapsed < 0)
        return 255;
    const auto alpha = uint8_t(std::lround((1 - absence(style, std::fmod(elapsed, period) / period)) * 255));
    return alpha == 255 ? alpha : uint8_t(alpha / alpha_step * alpha_step);
}

class caret_control::caret_animation final : public control_animation
{
public:
    explicit caret_animation(caret_control& caret) : caret(caret) {}

    const_substring get_name() const override { return animation_name; }
    bool advance_time(double now) override
    {
        caret.set_time(now);
        return true;
    }

private:
    caret_control& caret;
};

void caret_control::set_look(const look& to)
{
    if (std::exchange(look_, to) != to)
        mark_dirty();
}

void caret_control::set_blink(const caret_blink& to)
{
    const bool was_moving = std::exchange(blink, to).moves();
    set_time(current_time);
    if (blink.moves() && !was_moving)
        add_animation(std::make_unique<caret_animation>(*this));
    else if (was_moving && !blink.moves())
        clear_animation(animation_name);
}

void caret_control::draw(px_render_context* context, rect)
{
    const double thickness = look_.wide ? 2 : 1, width = bounds().width(), height = bounds().height();
    rect stroke = height > width ? rect{ 0, 0, thickness, height } : rect{ 1, 0, width, thickness };
    stroke.x1 = std::max(stroke.x1, look_.gutter_offset - parent()->bounds().x1 - bounds().x1);

    color ink = look_.caret_color;
    ink.a = uint8_t(ink.a * alpha / 255);
    if (!stroke.empty())
        context->draw_rect(stroke, ink);
}

void caret_control::set_time(double now)
{
    current_time = now;
    if (const uint8_t next = blink.calculate_alpha(now); std::exchange(alpha, next) != next)
        mark_dirty();
}
