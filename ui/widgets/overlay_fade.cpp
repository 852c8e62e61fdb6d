#include "ui/widgets/overlay_fade.h"

#include "ui/theme/easing.h"

#include <algorithm>

namespace
{

constexpr double hold_seconds = 0.45;
constexpr double fade_seconds = 0.15;

} // namespace

void overlay_fade::flash(double now)
{
    fade_start = now;
    if (bar_visibility == visibility::hidden)
        bar_visibility = bars_under_mouse > 0 ? visibility::with_track : visibility::pucks;
}

void overlay_fade::prolong(double now)
{
    fade_start = now;
}

void overlay_fade::set_gesture(bool in_progress, double now)
{
    in_gesture = in_progress;
    flash(now);
}

void overlay_fade::count_pointer(bool entered, double now)
{
    bars_under_mouse = std::max(bars_under_mouse + (entered ? 1 : -1), 0);
    fade_start = now;
    if (bar_visibility != visibility::hidden && bars_under_mouse > 0)
        bar_visibility = visibility::with_track;
}

float overlay_fade::advance(double now)
{
    const double faded = (now - fade_start - hold_seconds) / fade_seconds;
    if (is_running() && faded > 1)
        bar_visibility = visibility::hidden;
    if (bar_visibility == visibility::hidden)
        return 0;
    return is_held() || faded < 0 ? 1 : smoothstep(float(1 - faded));
}
