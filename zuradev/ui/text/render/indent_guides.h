#pragma once

#include "zuradev/ui/text/layout/token_word_wrapper.h"
#include "zuradev/ui/text/render/frame.h"

#include <vector>

class TextLayout;
struct ViewStyle;

// How far a row is indented, and in which blocks it lies.
struct IndentRecord
{
    double y = 0; // the text top, as the walk gives it
    bool blank = false;
    uint16_t level = 0;
    LevelCounters counters = {};
};

// Keeps the indentation of the last line with content that it is shown.
struct IndentGuideRenderer : NullTextRenderer
{
    void recordIndent(double textTop, float, float, bool blank, uint16_t level, const LevelCounters& counters)
    {
        if (!blank)
            record = { textTop, blank, level, counters };
    }

    IndentRecord record;
};

// The indentation of the position's line or, if that is blank, of the next one that is not. Level 0 when none is near.
IndentRecord indentationAt(TextLayout& layout, int64_t position);

// Gives each blank row the indentation of the next one that is not, and draws the guides that the style asks for.
// `following` stands below the last row; `active` is the caret's, with level 0 for none.
void drawIndentGuides(const Frame& frame, const ViewStyle& style, std::vector<IndentRecord>& rows,
                      const IndentRecord& following, const IndentRecord& active);
