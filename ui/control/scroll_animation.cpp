#include "ui/control/scroll_animation.h"

#include <cmath>

double g_scroll_speed = 1;
bool g_smooth_scroll_enabled = true;

namespace
{

// Both for a speed of 1.
constexpr double base_acceleration = 150;
constexpr double base_max_velocity = 100;

constexpr double frames_per_second = 60;

} // namespace

bool smooth_scroll_enabled()
{
    return g_scroll_speed > 0 && g_smooth_scroll_enabled;
}

scroll_animation::scroll_animation(const char* name, double now, double target, double speed, double current,
                                   std::function<void(double)> on_position)
    : name(name), last_time(now), on_position(std::move(on_position))
{
    this->target(target, speed, current);
}

bool scroll_animation::target(double new_target, double speed, double current)
{
    const double new_direction = new_target > current ? 1 : -1;
    velocity *= direction * new_direction;
    direction = new_direction;
    target_ = new_target;
    remaining = (current - new_target) * direction;
    acceleration = std::max(acceleration, base_acceleration * speed * g_scroll_speed);
    max_velocity = std::max(max_velocity, base_max_velocity * speed);
    return new_target > current;
}

bool scroll_animation::advance_time(double now)
{
    const double elapsed = now - last_time;
    last_time = now;
    velocity = next_velocity(elapsed);
    remaining += velocity * elapsed;
    // Without an acceleration, or with a distance that is no number, it would never arrive.
    if (!(remaining < 0 && std::isfinite(remaining) && acceleration > 0))
        remaining = velocity = 0;
    on_position(target_ + remaining * direction);
    return remaining < 0;
}

double scroll_animation::next_velocity(double elapsed) const
{
    const double change = acceleration * elapsed;
    if (velocity <= 0 || remaining + braking_distance() < 0)
        return std::min(velocity + change, max_velocity);
    // The last stretch is covered at the low speed that has been reached.
    return velocity > change ? velocity - change : velocity;
}

// The sum of the steps of all frames until the velocity is used up.
double scroll_animation::braking_distance() const
{
    const double loss_per_frame = acceleration / frames_per_second;
    const double frames = std::max(1.0, std::ceil(velocity / loss_per_frame));
    return frames * (velocity - loss_per_frame * (frames - 1) / 2) / frames_per_second;
}
