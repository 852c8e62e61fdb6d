#include "ui/theme/property_animation.h"

#include "ui/theme/easing.h"

#include <algorithm>

property_animation::property_animation(double now, animation_desc desc, property_owner* object, const property* moved,
                                       value target)
    : target_object(object), moved(moved), start_value(moved->get(object)), target_value(std::move(target)),
      start_time(now), duration(desc.speed > 0 ? distance(start_value, target_value) / desc.speed : 0),
      interpolation(desc.interpolation)
{}

bool property_animation::advance_time(double now)
{
    const double elapsed = std::max(now - start_time, 0.0);
    if (!(elapsed < duration))
    {
        moved->set(target_object, target_value);
        return false;
    }
    const double share = elapsed / duration;
    const bool eased = interpolation == animation_desc::curve::smoothstep;
    moved->set(target_object, interpolate(start_value, target_value, eased ? smoothstep(share) : share));
    return true;
}
