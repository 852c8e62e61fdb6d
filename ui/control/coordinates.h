// Conversions between the coordinates of a control and those of its parent.
#pragma once

#include "px/geometry.h"

constexpr point origin_of(rect bounds)
{
    return { bounds.x1, bounds.y1 };
}

constexpr rect to_parent_space(rect area, point origin)
{
    return { area.x1 + origin.x, area.y1 + origin.y, area.x2 + origin.x, area.y2 + origin.y };
}

constexpr rect to_child_space(rect area, point origin)
{
    return to_parent_space(area, { -origin.x, -origin.y });
}
