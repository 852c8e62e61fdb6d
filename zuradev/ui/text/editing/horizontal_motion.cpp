#include "zuradev/ui/text/editing/horizontal_motion.h"

#include "zuradev/ui/text/buffer/brackets.h"
#include "zuradev/ui/text/buffer/text_buffer.h"
#include "zuradev/ui/text/editing/hard_lines.h"
#include "zuradev/ui/text/editing/indentation.h"
#include "zuradev/ui/text/editing/point_iterator.h"
#include "zuradev/ui/text/editing/region_mapping.h"
#include "zuradev/ui/text/editing/selection_operations.h"
#include "zuradev/ui/text/editing/word_classes.h"
#include "zuradev/ui/text/render/token_renderer.h"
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

// Many carets share the walks over their text. Of each region only the caret counts.
using Carets = std::vector<SelectionRegion>;

std::vector<int64_t> offsetsInRows(const SP<TextBufferView>& view, const Carets& carets, double x)
{
    std::vector<point> places = view->layout()->caretsToView(carets);
    for (point& place : places)
        place.x = x;
    return view->layout()->viewToPoints(places);
}

// Of those that have none yet. An offset at a soft wrap is taken for the start of a row.
void rememberColumns(const SP<TextBufferView>& view, Carets& carets)
{
    Carets starts = carets;
    for (SelectionRegion& start : starts)
        start.xpos = 0;
    const std::vector<point> places = view->layout()->caretsToView(starts);
    for (size_t i = 0; i < carets.size(); ++i)
        if (carets[i].xpos == SelectionRegion::noXpos)
            carets[i].xpos = places[i].x;
}

Carets shiftedToBeginningOfRows(const SP<TextBufferView>& view, const Carets& carets, bool smart)
{
    const bool hasWholeRows = rowsAreLines(view);
    const std::vector<int64_t> rowStarts = hasWholeRows ? std::vector<int64_t>() : offsetsInRows(view, carets, 0);
    Carets shifted;
    shifted.reserve(carets.size());
    for (size_t i = 0; i < carets.size(); ++i)
    {
        // A row with a fold in it begins in the first of the lines that the fold joins.
        const int64_t pos = carets[i].b, lineStart = beginningOfHardLine(view, hasWholeRows ? pos : rowStarts[i]);
        int64_t target = hasWholeRows ? lineStart : rowStarts[i];
        const bool goesToText = target == lineStart || (smart && target == pos);
        if (goesToText)
            target = lineStart + int64_t(whiteSpaceAt(view, lineStart).size());
        shifted.push_back(goesToText && target == pos ? SelectionRegion(lineStart, lineStart, 0)
                                                      : SelectionRegion(target, target));
    }
    if (!hasWholeRows)
        rememberColumns(view, shifted);
    return shifted;
}

Carets shiftedToEndOfRows(const SP<TextBufferView>& view, const Carets& carets, bool toHardEnd)
{
    const std::vector<int64_t> rowEnds =
        rowsAreLines(view) ? std::vector<int64_t>() : offsetsInRows(view, carets, farRight);
    Carets shifted;
    shifted.reserve(carets.size());
    for (size_t i = 0; i < carets.size(); ++i)
    {
        const int64_t pos = carets[i].b;
        int64_t target = rowEnds.empty() ? endOfHardLine(view, pos) : rowEnds[i];
        if (target == pos && toHardEnd)
            target = endOfHardLine(view, pos);
        shifted.emplace_back(target, target, farRight);
    }
    return shifted;
}

void shiftWithinRows(const SP<TextBufferView>& view, bool extend, decltype(shiftedToEndOfRows)* shift)
{
    const SelectionSet& selection = view->selectionSet();
    const Carets shifted = shift(view, { selection.begin(), selection.end() }, true);
    SelectionSet moved;
    moved.reserve(selection.size());
    for (size_t i = 0; i < shifted.size(); ++i)
        moved.add(withCaret(selection[i], extend, shifted[i].b, shifted[i].xpos));
    moveSelectionTo(view, moved);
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
    shiftWithinRows(view, extend, shiftedToBeginningOfRows);
}

void shiftSelectionRegionsToEndOfVirtualLine(const SP<TextBufferView>& view, bool extend)
{
    shiftWithinRows(view, extend, shiftedToEndOfRows);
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
    return shiftedToBeginningOfRows(view, { { pos, pos, xpos } }, smart).front();
}

SelectionRegion _shiftTextPointToEndOfVirtualLine(const SP<TextBufferView>& view, int64_t pos, double xpos,
                                                  bool toHardEnd)
{
    return shiftedToEndOfRows(view, { { pos, pos, xpos } }, toHardEnd).front();
}
