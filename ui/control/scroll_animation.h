#pragma once

#include "ui/control/animation.h"

#include <functional>

// The settings "scroll_speed" and "smooth_scroll".
extern double g_scroll_speed;
extern bool g_smooth_scroll_enabled;

bool smooth_scroll_enabled();

// Moves a position to its target: it gathers speed, and brakes in time to stop there. The last position that it reports
// is exactly the target.
class scroll_animation : public control_animation
{
public:
    // The name is borrowed. With a speed of 1 the position moves by at most 100 a second.
    scroll_animation(const char* name, double now, double target, double speed, double current,
                     std::function<void(double)> on_position);

    // Heads for another target without a jerk, and no slower than before. True when it lies after the current position.
    bool target(double new_target, double speed, double current);
    double get_target() const { return target_; }

    const_substring get_name() const override { return name; }
    bool advance_time(double now) override;

private:
    double next_velocity(double elapsed) const;
    double braking_distance() const;

    const char* name;
    double last_time;
    double acceleration = 0;
    double max_velocity = 0;
    double target_ = 0;
    double direction = 1; // 1 or -1
    double remaining = 0; // minus the distance still to go
    double velocity = 0;  // towards the target
    std::function<void(double)> on_position;
};
