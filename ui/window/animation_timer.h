#pragma once

#include "ui/control/control.h"

#include <functional>

// Advances the animated controls of a window and its drag. It sleeps as soon as there is neither.
class animation_timer
{
public:
    // current_drag answers the drag that is under way, or null.
    animation_timer(window& owner, std::function<SP<drag_handler>()> current_drag)
        : owner(owner), current_drag(std::move(current_drag))
    {}

    void add(control* animating);
    void remove(control* animating) { std::erase(animating_controls, animating); }
    bool has_controls() const { return !animating_controls.empty(); }

    // Arms the timer, if there is anything for it to do and it is not armed yet.
    void setup_animation();
    void tick_animations();

private:
    void animation_timer_callback();

    window& owner;
    std::function<SP<drag_handler>()> current_drag;
    std::vector<control*> animating_controls;
    bool timer_running = false;
};
