#pragma once

#include "px/geometry.h"

#include <vector>

class TextLayout;

// A line that gets a fold button.
struct FoldCandidate
{
    bool operator==(const FoldCandidate&) const = default;

    double y;         // its text top
    int64_t position; // the start of the indented block below it or, when it shows a fold marker, its own
    bool folded;
};

// Appends those of the lines in and near the area, with y from the top of the area.
void findFoldCandidates(TextLayout& layout, const interval2d& area, std::vector<FoldCandidate>* out);
