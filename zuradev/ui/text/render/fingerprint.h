// Tells which rows of a picture differ from an earlier one, without the pixels of either.
#pragma once

#include "px/geometry.h"

#include <vector>

// For each strip of a picture, from the top, a hash of all that is drawn into it and of the order in which it is.
struct Fingerprint
{
    static constexpr double stripHeight = 4; // in points

    // The runs of strips that differ, across the whole area.
    std::vector<rect> changesSince(const Fingerprint& before) const;

    rect area; // of the picture, in the coordinates of its owner
    std::vector<uint64_t> strips;
};
