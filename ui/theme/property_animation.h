#pragma once

#include "ui/control/animation.h"
#include "ui/control/meta_class.h"

struct animation_desc
{
    enum class curve : uint32_t
    {
        linear,
        smoothstep,
    };

    float speed = 0; // in units of the property a second; with 0 or less it jumps
    curve interpolation = curve::linear;
};

// Moves one property from the value that it has to a target. What is no number jumps half-way through.
class property_animation final : public control_animation
{
public:
    property_animation(double now, animation_desc desc, property_owner* object, const property* moved, value target);

    const_substring get_name() const override { return moved->get_name(); }
    bool advance_time(double now) override;

private:
    property_owner* const target_object;
    const property* const moved;
    const value start_value;
    const value target_value;
    const double start_time;
    const double duration;
    const animation_desc::curve interpolation;
};
