// The animations that move, resize and remove rows and tabs. Times are those of time_now_seconds.
#pragma once

#include "px/geometry.h"
#include "ui/control/animation.h"

class control;

// Follows the setting "animation_enabled": whether rows and tabs move, or jump.
extern bool g_animation_enabled;

enum class axis
{
    horizontal,
    vertical,
};

enum class easing
{
    linear,
    smooth,
};

struct key_frame
{
    double time;
    double value;
};

// Takes one number of a control through its frames. Before the first it changes nothing.
class key_frame_animation : public control_animation
{
public:
    // Adds a frame, behind those of the same time.
    void add_key_frame(double time, double value);
    void shift_values(double distance);
    // These need at least one frame.
    double last_time() const { return frames.back().time; }
    double last_value() const { return frames.back().value; }

    bool advance_time(double now) override;

    key_frame_animation(control* animated, axis along, easing ease) : animated(animated), along(along), ease(ease) {}

protected:
    virtual void set_value(double value) = 0;

    control* const animated; // owns the animation
    const axis along;

private:
    const easing ease;
    std::vector<key_frame> frames;
};

class position_animation final : public key_frame_animation
{
public:
    using key_frame_animation::key_frame_animation;

    static const char* name_for(axis along) { return along == axis::vertical ? "position.y" : "position.x"; }
    const_substring get_name() const override { return name_for(along); }

private:
    void set_value(double value) override;
};

class size_animation final : public key_frame_animation
{
public:
    using key_frame_animation::key_frame_animation;

    static const char* name_for(axis along) { return along == axis::vertical ? "size.height" : "size.width"; }
    const_substring get_name() const override { return name_for(along); }

private:
    void set_value(double value) override;
};

// Takes its control out of its parent, on the turn of the main loop after its time has come.
class remove_animation final : public control_animation
{
public:
    static constexpr char name[] = "_remove";

    remove_animation(control* leaving, double time) : leaving(leaving), time(time) {}

    const_substring get_name() const override { return name; }
    bool advance_time(double now) override;

private:
    static void remove_control(control* leaving);

    control* const leaving; // owns the animation, so a counted reference would keep both for ever
    const double time;
};

// Each starts an animation, in place of one that runs. Those of position and size are smooth.
void animate_position(control* animated, axis along, std::initializer_list<key_frame> frames);
void animate_size(control* animated, axis along, std::initializer_list<key_frame> frames);
void animate_removal(control* leaving, double time);

// Null when the control does not move along the axis.
position_animation* find_position_animation(const control* animated, axis along);
// Where the control will be when its animations have ended.
rect destination_bounds(const control* animated);
// Ends the animations of position and size, and puts the control there.
void jump_to(control* animated, rect bounds);
