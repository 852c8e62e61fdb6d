// All that decides, beside the text itself, where a view places it. Lengths are in view units: pixels at scale 1.
#pragma once

#include "zuradev/core/usubstring.h"
#include "zuradev/ui/text/selection/fold_data.h"

#include <array>
#include <limits>

class UnicodeFont;

// Regular, bold, italic and bold italic. Their characters are equally wide.
using FontVariants = std::array<UnicodeFont*, 4>;

struct FontLayoutInfo
{
    bool operator==(const FontLayoutInfo&) const = default;

    // The height of a row with its paddings: at least 1, however negative those are.
    float lineAdvance() const;

    // A tab reaches from x, in a line that is not wrapped, to the next stop.
    float charWidth(double x, wchar_t c) const;

    UnicodeFont* variant(bool bold, bool italic) const { return fonts[bold + 2 * italic]; }

    UnicodeFont* font = nullptr; // measures everything
    FontVariants fonts = {};
    float tabWidth = 0;
    float linePaddingTop = 0;
    float linePaddingBottom = 0;
};

// The width of the spaces and tabs with which a text begins, when it stands at x.
float measureLeadingWhitespace(double x, zevur::usubstring text, const FontLayoutInfo& info);

struct LayoutInfo
{
    static constexpr float noWrapping = std::numeric_limits<float>::max();

    bool operator==(const LayoutInfo&) const = default;

    FontLayoutInfo fontLayout;
    float wrapWidth = noWrapping;
    bool indentSubsequentLines = true;
    SP<FoldData> folds; // never null
};
