#include "zuradev/ui/control/fold_button_fade.h"

namespace
{

constexpr double resting_speed = 75;
constexpr double wait_seconds = 1.0 / 30;
constexpr double fade_seconds = 0.18;

} // namespace

void fold_button_fade::pointer_over_gutter(double speed, double now)
{
    if (state == phase::shown)
        return;
    state = speed < resting_speed ? phase::shown : phase::waiting;
    since = now;
}

void fold_button_fade::pointer_elsewhere(double now)
{
    if (state == phase::waiting)
        state = phase::hidden;
    else if (state == phase::shown)
    {
        state = phase::fading;
        since = now;
    }
}

float fold_button_fade::advance(double now)
{
    if (state == phase::waiting && now > since + wait_seconds)
        state = phase::shown;
    if (state == phase::fading)
    {
        if (const double left = 1 - (now - since) / fade_seconds; left > 0)
            return float(left * left * (3 - 2 * left));
        state = phase::hidden;
    }
    return state == phase::shown ? 1 : 0;
}
