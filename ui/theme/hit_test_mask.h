#pragma once

#include "px/geometry.h"

#include <vector>

class control;

// How opaque a control is at each of its points, without its children.
class hit_test_mask
{
public:
    // Has the control draw itself.
    explicit hit_test_mask(control* c);

    // Whether it covers as many points as the control does now.
    bool fits(const control* c) const;
    // Whether the control is at least that opaque at a point in its own coordinates. The level runs from 0 to 1.
    bool reaches(const control* c, point local, float level) const;

private:
    vector2i size;
    std::vector<uint8_t> alpha;
};
