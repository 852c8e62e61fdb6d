#include "zuradev/ui/text/editing/horizontal_motion.h"

#include "zuradev/ui/text/buffer/brackets.h"
#include "zuradev/ui/text/buffer/text_buffer.h"
#include "zuradev/ui/text/editing/hard_lines.h"
#include "zuradev/ui/text/editing/indentation.h"
#include "zuradev/ui/text/editing/point_iterator.h"
#include "zuradev/ui/text/editing/region_mapping.h"
#include "zuradev/ui/text/editing/selection_operations.h"
#include "zuradev/ui/text/editing/word_classes.h"
#include "zuradev/ui/text/view/text_buffer_view.h"

#include <cfloat>

namespace
{

constexpr unsigned wordStarts = CLASS_WORD_START | CLASS_PUNCTUATION_START | CLASS_LINE_BOUNDARY;
constexpr unsigned wordEnds = CLASS_WORD_END | CLASS_PUNCTUATION_END | CLASS_LINE_BOUNDARY;
constexpr unsigned subWordStarts = wordStarts | CLASS_SUB_WORD_START;
constexpr unsigned subWordEnds = wordEnds | CLASS_SUB_WORD_END;

// An xpos beyond every row, which keeps a caret at their ends.
constexpr double farRight = DBL_MAX;

// Then nobody has to ask the layout where a row begins or ends, which many carets would wait for.
bool rowsAreLines(const SP<TextBufferView>& view)
{
    return !view->style().geometry.wordWrap && view->selection()->folds->regions.empty();
}

int64_t offsetInRow(const SP<TextBufferView>& view, int64_t pos, double xpos, double x)
{
    return view->viewToPoint({ x, view->pointToView(pos, xpos).y });
}

void shiftWithinRows(const SP<TextBufferView>& view, bool extend, decltype(_shiftTextPointToEndOfVirtualLine)* shift)
{
    const auto move = [&](SelectionRegion region) {
        const SelectionRegion caret = shift(view, region.b, region.xpos, true);
        return withCaret(region, extend, caret.b, caret.xpos);
    };
    moveSelectionTo(view, mapRegions(view->selectionSet(), move));
}

int64_t shiftToBracket(BracketPairs& pairs, int64_t pos, bool forceOuter)
{
    const SelectionRegion pair = pairs.around(pos, anyBracketDistance);
    if (pair.empty())
        return pos;
    if (pos == pair.a || pos == pair.b)
        return pos == pair.a ? pair.b : pair.a;

    const int inset = forceOuter ? 0 : 1;
    const bool atClosingBracket = pos == pair.b - 1 && pos != pair.a + 1;
    return atClosingBracket ? pair.a + inset : pair.b - inset;
}

} // namespace

void adjustSelection(const SP<TextBufferView>& view, bool extend, const std::function<int64_t(int64_t)>& destination)
{
    const auto move = [&](SelectionRegion region) { return withCaret(region, extend, destination(region.b)); };
    moveSelectionTo(view, mapRegions(view->selectionSet(), move));
}

void shiftSelectionRegions(const SP<TextBufferView>& view, bool forward, bool extend)
{
    const auto move = [&](SelectionRegion region) {
        return extend || region.empty() ? withCaret(region, extend, step_point(view, region.b, forward))
                                        : collapsed(region, forward);
    };
    moveSelectionTo(view, mapRegions(view->selectionSet(), move));
}

void shiftSelectionRegionsByWords(const SP<TextBufferView>& view, bool forward, bool extend)
{
    shiftSelectionRegionsByStops(view, forward, extend, wordStarts);
}

void shiftSelectionRegionsByWordEnds(const SP<TextBufferView>& view, bool forward, bool extend)
{
    shiftSelectionRegionsByStops(view, forward, extend, wordEnds);
}

void shiftSelectionRegionsByWordBoundaries(const SP<TextBufferView>& view, bool forward, bool extend)
{
    shiftSelectionRegionsByStops(view, forward, extend, wordStarts | wordEnds);
}

void shiftSelectionRegionsBySubWords(const SP<TextBufferView>& view, bool forward, bool extend)
{
    shiftSelectionRegionsByStops(view, forward, extend, subWordStarts);
}

void shiftSelectionRegionsBySubWordEnds(const SP<TextBufferView>& view, bool forward, bool extend)
{
    shiftSelectionRegionsByStops(view, forward, extend, subWordEnds);
}

void shiftSelectionRegionsBySubWordBoundaries(const SP<TextBufferView>& view, bool forward, bool extend)
{
    shiftSelectionRegionsByStops(view, forward, extend, subWordStarts | subWordEnds);
}

void shiftSelectionRegionsByStops(const SP<TextBufferView>& view, bool forward, bool extend, unsigned mask)
{
    shiftSelectionRegionsByStopsWithSeparators(view, forward, extend, mask, view->buffer()->options.wordSeparators);
}

void shiftSelectionRegionsByStopsWithSeparators(const SP<TextBufferView>& view, bool forward, bool extend,
                                                unsigned mask, zevur::usubstring separators)
{
    WordStops stops(view, forward, mask, separators);
    adjustSelection(view, extend, [&](int64_t pos) { return stops.from(pos); });
}

void shiftSelectionRegionsByLineBoundaries(const SP<TextBufferView>& view, bool forward, bool extend)
{
    adjustSelection(view, extend, [&](int64_t pos) { return _shiftTextPointByLineBoundary(view, pos, forward); });
}

void shiftSelectionRegionsToBrackets(const SP<TextBufferView>& view, bool extend, bool forceOuter)
{
    BracketPairs pairs(view->buffer()->storage(), view->buffer()->options.bracketMask);
    adjustSelection(view, extend, [&](int64_t pos) { return shiftToBracket(pairs, pos, forceOuter); });
}

void shiftSelectionRegionsToBof(const SP<TextBufferView>& view, bool extend)
{
    adjustSelection(view, extend, [](int64_t) { return 0; });
}

void shiftSelectionRegionsToEof(const SP<TextBufferView>& view, bool extend)
{
    adjustSelection(view, extend, [&](int64_t) { return view->buffer()->size(); });
}

void shiftSelectionRegionsToBeginningOfHardLine(const SP<TextBufferView>& view, bool extend)
{
    adjustSelection(view, extend, [&](int64_t pos) { return beginningOfHardLine(view, pos); });
}

void shiftSelectionRegionsToEndOfHardLine(const SP<TextBufferView>& view, bool extend)
{
    adjustSelection(view, extend, [&](int64_t pos) { return endOfHardLine(view, pos); });
}

void shiftSelectionRegionsToBeginningOfVirtualLine(const SP<TextBufferView>& view, bool extend)
{
    shiftWithinRows(view, extend, _shiftTextPointToBeginningOfVirtualLine);
}

void shiftSelectionRegionsToEndOfVirtualLine(const SP<TextBufferView>& view, bool extend)
{
    shiftWithinRows(view, extend, _shiftTextPointToEndOfVirtualLine);
}

int64_t _shiftTextPointByLineBoundary(const SP<TextBufferView>& view, int64_t pos, bool forward)
{
    return forward ? endOfHardLine(view, pos + 1) : beginningOfHardLine(view, pos - 1);
}

int64_t _shiftTextPointToBracket(const SP<TextBufferView>& view, int64_t pos, bool forceOuter)
{
    BracketPairs pairs(view->buffer()->storage(), view->buffer()->options.bracketMask);
    return shiftToBracket(pairs, pos, forceOuter);
}

SelectionRegion _shiftTextPointToBeginningOfVirtualLine(const SP<TextBufferView>& view, int64_t pos, double xpos,
                                                        bool smart)
{
    const bool hasWholeRows = rowsAreLines(view);
    const int64_t lineStart = beginningOfHardLine(view, pos);
    int64_t target = hasWholeRows ? lineStart : offsetInRow(view, pos, xpos, 0);
    if (target == lineStart || (smart && target == pos))
    {
        target = lineStart + int64_t(whiteSpaceAt(view, lineStart).size());
        if (target == pos)
            return { lineStart, lineStart, 0 };
    }
    return { target, target, hasWholeRows ? SelectionRegion::noXpos : view->pointToView(target, 0).x };
}

SelectionRegion _shiftTextPointToEndOfVirtualLine(const SP<TextBufferView>& view, int64_t pos, double xpos,
                                                  bool toHardEnd)
{
    int64_t target = rowsAreLines(view) ? endOfHardLine(view, pos) : offsetInRow(view, pos, xpos, farRight);
    if (target == pos && toHardEnd)
        target = endOfHardLine(view, pos);
    return { target, target, farRight };
}
