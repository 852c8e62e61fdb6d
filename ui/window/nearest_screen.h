#pragma once

#include "px/window.h"

// The frame of the screen that holds the point, or else of the first. There is at least one.
inline rect nearest_rect_to_point(const std::vector<px_screen_t>& screens, point p)
{
    const auto found = std::ranges::find_if(screens, [p](const px_screen_t& s) { return s.frame.contains(p); });
    return (found == screens.end() ? screens.front() : *found).frame;
}
