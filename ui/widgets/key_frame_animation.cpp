#include "ui/widgets/key_frame_animation.h"

#include "px/main_queue.h"
#include "ui/control/control.h"
#include "ui/theme/easing.h"

bool g_animation_enabled = true;

namespace
{

// Bounds hold two corners. With binary fractions their difference is exact, so a size does not drift while it moves.
constexpr double steps_per_point = 256;

template <class Animation>
void animate(control* animated, axis along, std::initializer_list<key_frame> frames)
{
    auto animation = std::make_unique<Animation>(animated, along, easing::smooth);
    for (const key_frame& frame : frames)
        animation->add_key_frame(frame.time, frame.value);
    animated->add_animation(std::move(animation));
}

template <class Animation>
Animation* find(const control* animated, axis along)
{
    return dynamic_cast<Animation*>(animated->find_animation(Animation::name_for(along)));
}

template <class Animation>
double destination(const control* animated, axis along, double present)
{
    const Animation* running = find<Animation>(animated, along);
    return running ? running->last_value() : present;
}

} // namespace

void key_frame_animation::add_key_frame(double time, double value)
{
    frames.insert(std::ranges::upper_bound(frames, time, {}, &key_frame::time), { time, value });
}

void key_frame_animation::shift_values(double distance)
{
    for (key_frame& frame : frames)
        frame.value += distance;
}

bool key_frame_animation::advance_time(double now)
{
    if (frames.empty())
        return false;
    const auto next = std::ranges::upper_bound(frames, now, {}, &key_frame::time);
    if (next == frames.end())
    {
        set_value(last_value());
        return false;
    }
    if (next != frames.begin())
    {
        const key_frame& previous = next[-1];
        const double f = (now - previous.time) / (next->time - previous.time);
        const double value = std::lerp(previous.value, next->value, ease == easing::smooth ? smoothstep(f) : f);
        set_value(std::round(value * steps_per_point) / steps_per_point);
    }
    return true;
}

void position_animation::set_value(double value)
{
    const rect& r = animated->bounds();
    animated->set_position(along == axis::vertical ? point{ r.x1, value } : point{ value, r.y1 });
}

void size_animation::set_value(double value)
{
    rect r = animated->bounds();
    if (along == axis::vertical)
        r.y2 = r.y1 + value;
    else
        r.x2 = r.x1 + value;
    animated->set_bounds(r);
}

bool remove_animation::advance_time(double now)
{
    if (now < time)
        return true;
    px_set_timeout([held = SP<control>(leaving)] { remove_control(held.get()); }, 0);
    return false;
}

void remove_animation::remove_control(control* leaving)
{
    if (control* parent = leaving->parent())
        parent->remove_child(leaving);
}

void animate_position(control* animated, axis along, std::initializer_list<key_frame> frames)
{
    animate<position_animation>(animated, along, frames);
}

void animate_size(control* animated, axis along, std::initializer_list<key_frame> frames)
{
    animate<size_animation>(animated, along, frames);
}

void animate_removal(control* leaving, double time)
{
    leaving->add_animation(std::make_unique<remove_animation>(leaving, time));
}

position_animation* find_position_animation(const control* animated, axis along)
{
    return find<position_animation>(animated, along);
}

rect destination_bounds(const control* animated)
{
    const rect& r = animated->bounds();
    const double x = destination<position_animation>(animated, axis::horizontal, r.x1);
    const double y = destination<position_animation>(animated, axis::vertical, r.y1);
    return { x, y, x + destination<size_animation>(animated, axis::horizontal, r.width()),
             y + destination<size_animation>(animated, axis::vertical, r.height()) };
}

void jump_to(control* animated, rect bounds)
{
    for (const axis along : { axis::horizontal, axis::vertical })
    {
        animated->clear_animation(position_animation::name_for(along));
        animated->clear_animation(size_animation::name_for(along));
    }
    animated->set_bounds(bounds);
}
