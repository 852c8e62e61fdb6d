#include "ui/window/animation_timer.h"

#include "base/clock.h"
#include "ui/window/window_timer.h"

namespace
{
constexpr int tick_ms = 16;
}

void animation_timer::add(control* animating)
{
    if (!std::ranges::count(animating_controls, animating))
        animating_controls.push_back(animating);
    setup_animation();
}

void animation_timer::setup_animation()
{
    if (timer_running || (!has_controls() && !current_drag()))
        return;
    timer_running = true;
    set_window_timeout(
        owner, [this] { animation_timer_callback(); }, tick_ms);
}

// Armed before the work, so that the time which that takes does not slow the frames down.
void animation_timer::animation_timer_callback()
{
    timer_running = false;
    setup_animation();
    tick_animations();
}

void animation_timer::tick_animations()
{
    const double now = time_now_seconds();
    for (const SP<control>& c : std::vector<SP<control>>(animating_controls.rbegin(), animating_controls.rend()))
        if (c->get_window() == &owner)
            c->tick_animations(now);
    if (const SP<drag_handler> drag = current_drag())
        drag->tick(now);
}
