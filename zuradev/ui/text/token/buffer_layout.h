// What a token buffer remembers of one layout, so that a walk can begin at any buffer and skip any subtree.
#pragma once

#include <algorithm>
#include <array>
#include <cstdint>

// Numbers the blocks of each depth of indentation: two lines lie in one block of depth k when counters 0 to k agree.
using LevelCounters = std::array<uint16_t, 32>;

// What the layout walk carries from one token to the next.
struct WrapState
{
    // The counters of blocks that are not open are left out, or a new block would lay out all the text below it.
    bool operator==(const WrapState& other) const
    {
        const size_t open = std::min<size_t>(indentLevel, levelCounters.size());
        return x == other.x && unwrappedX == other.unwrappedX && wrapIndent == other.wrapIndent &&
               lineHasContent == other.lineHasContent && indentLevel == other.indentLevel &&
               std::equal(levelCounters.begin(), levelCounters.begin() + open, other.levelCounters.begin());
    }

    double x = 0;                // where the next piece goes
    double unwrappedX = 0;       // the same if the line were not wrapped; tab stops count from it
    double wrapIndent = 0;       // where further rows of the line begin
    bool lineHasContent = false; // more than spaces and tabs
    uint16_t indentLevel = 0;    // of the last line with content, in tab widths
    LevelCounters levelCounters = {};
};

// Sums up a stretch of laid-out text.
struct LayoutExtents
{
    bool operator==(const LayoutExtents&) const = default;

    LayoutExtents operator+(const LayoutExtents& other) const
    {
        return { height + other.height, std::max(width, other.width), wrapped || other.wrapped,
                 folded || other.folded };
    }

    // All of it lies inside a fold whose marker stands before it.
    bool hidden() const { return folded && height == 0 && width == 0; }

    double height = 0;    // of the rows that end in it
    double width = 0;     // the rightmost edge of any piece
    bool wrapped = false; // a piece has reached the wrap width
    bool folded = false;  // a fold touches it
};

struct BufferLayout
{
    LayoutExtents total() const { return own + children; }

    LayoutExtents own;
    LayoutExtents children;
    bool stale = true; // own and end are still to be worked out
    WrapState start;
    WrapState end;
};
