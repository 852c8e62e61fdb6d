#include "zuradev/ui/text/editing/selection_expansion.h"

#include "zuradev/ui/text/buffer/brackets.h"
#include "zuradev/ui/text/buffer/elements.h"
#include "zuradev/ui/text/buffer/text_buffer.h"
#include "zuradev/ui/text/editing/hard_lines.h"
#include "zuradev/ui/text/editing/indentation.h"
#include "zuradev/ui/text/editing/region_mapping.h"
#include "zuradev/ui/text/editing/selection_operations.h"
#include "zuradev/ui/text/editing/word_classes.h"
#include "zuradev/ui/text/token/scope_extents.h"
#include "zuradev/ui/text/view/text_buffer_view.h"

namespace
{

template <class Function>
void expandEachRegion(const SP<TextBufferView>& view, Function expand)
{
    view->mutableSelectionSet() = mapRegions(view->selectionSet(), expand);
}

void expandToLinesAndShow(const SP<TextBufferView>& view, decltype(expandToShownLine)* expand)
{
    moveSelectionTo(view, mapRegions(view->selectionSet(), [&](SelectionRegion r) { return expand(view, r); }));
}

SelectionRegion expandBlockOfLines(const SP<TextBufferView>& view, SelectionRegion region, bool forward)
{
    const int64_t back = region.empty() ? 0 : 1;
    const SelectionRegion lines = expandToShownLineIncludingNewline(view, { region.begin(), region.end() - back });
    if (!region.contains(lines))
        return forward ? lines : SelectionRegion(lines.b, lines.a);
    const int64_t next = forward ? region.b : region.b - back;
    const SelectionRegion line = expandToShownLineIncludingNewline(view, { next, next });
    return { region.a, forward ? line.b : line.a, region.xpos };
}

// The innermost pair that holds the region and more. Beside a bracket the document answers with that bracket's pair,
// so neighbours are passed over, leftwards.
SelectionRegion enclosingPair(BracketPairs& pairs, SelectionRegion region)
{
    for (int64_t pos = region.begin(); pos >= 0;)
    {
        const SelectionRegion pair = pairs.around(pos, anyBracketDistance);
        if (pair.empty() || (pair.contains(region) && pair.size() > region.size()))
            return pair;
        pos = std::min(pos, pair.a) - 1;
    }
    return {};
}

// Judges by the characters alone, and so also knows the pairs in comments and strings.
bool fillsBrackets(const TextBuffer& buffer, unsigned kinds, SelectionRegion region)
{
    int64_t bracket = 0;
    const auto depthOf = [&](int64_t pos) {
        return pos < 0 ? 0 : buffer.countBrackets({ pos, pos + 1 }, kinds, &bracket);
    };
    if (region.end() >= buffer.size() || depthOf(region.begin() - 1) <= 0 || depthOf(region.end()) >= 0)
        return false;
    return buffer.substr(region).find_first_of(L"()[]{}") == std::wstring::npos;
}

SelectionRegion expandToPair(const TextBuffer& buffer, BracketPairs& pairs, unsigned kinds, SelectionRegion region)
{
    if (fillsBrackets(buffer, kinds, region))
        return { region.begin() - 1, region.end() + 1 };
    const SelectionRegion pair = enclosingPair(pairs, region);
    if (pair.empty())
        return pair;

    const SelectionRegion inside(pair.a + 1, pair.b - 1);
    return region.empty() || (inside.contains(region) && inside.size() > region.size()) ? inside : pair;
}

SelectionRegion expandToElement(Elements& elements, SelectionRegion region)
{
    struct Element
    {
        SelectionRegion whole, content;
    };
    const auto elementAround = [&](int64_t pos) -> Element {
        tag_data open, close;
        if (!elements.around(pos, 0, &open, &close, !region.empty()))
            return { { pos, pos }, { pos, pos } };
        return { open.region.cover(close.region), { open.region.end(), close.region.begin() } };
    };
    const Element element = elementAround(region.a);
    if (!region.empty() && elementAround(region.b).content != element.content)
        return region;
    return region == element.content ? element.whole : element.content;
}

} // namespace

void expandSelectionToWord(const SP<TextBufferView>& view)
{
    expandEachRegion(view, [&](SelectionRegion region) { return expandRegionToWord(view, region); });
}

void expandSelectionToHardLine(const SP<TextBufferView>& view)
{
    expandToLinesAndShow(view, expandToShownLine);
}

void expandSelectionToEntireHardLine(const SP<TextBufferView>& view)
{
    expandToLinesAndShow(view, expandToShownLineIncludingNewline);
}

void expandByWholeLines(const SP<TextBufferView>& view, bool forward)
{
    const auto expand = [&](SelectionRegion region) { return expandBlockOfLines(view, region, forward); };
    moveSelectionTo(view, mapRegions(view->selectionSet(), expand));
}

SelectionRegion expandRegionToBrackets(const SP<TextBufferView>& view, unsigned kinds, SelectionRegion region)
{
    BracketPairs pairs(view->buffer()->storage(), kinds);
    return expandToPair(*view->buffer(), pairs, kinds, region);
}

void expandSelectionToBrackets(const SP<TextBufferView>& view, unsigned kinds)
{
    BracketPairs pairs(view->buffer()->storage(), kinds);
    expandEachRegion(view, [&](SelectionRegion region) {
        const SelectionRegion expanded = expandToPair(*view->buffer(), pairs, kinds, region);
        return expanded == SelectionRegion() ? region : expanded;
    });
}

void expandSelectionToScope(const SP<TextBufferView>& view)
{
    TextBuffer& buffer = *view->buffer();
    const unsigned kinds = buffer.options.bracketMask;
    ScopeExtents scopes(buffer.storage());
    BracketPairs pairs(buffer.storage(), kinds);
    expandEachRegion(view, [&](SelectionRegion region) {
        const SelectionRegion scope =
            scopes.around(region.begin(), region.empty()).cover(scopes.around(region.end(), true));
        const SelectionRegion brackets = expandToPair(buffer, pairs, kinds, region);
        return !brackets.empty() && brackets.size() <= scope.size() ? brackets : scope;
    });
}

void expandSelectionToTag(const SP<TextBufferView>& view)
{
    Elements elements(view->buffer()->storage());
    expandEachRegion(view, [&](SelectionRegion region) { return expandToElement(elements, region); });
}

void expandSelectionToIndentation(const SP<TextBufferView>& view)
{
    std::map<unsigned, SelectionRegion> lastBlocks; // by their levels
    expandEachRegion(view, [&](SelectionRegion region) {
        // From a selected block the step back leads to the line above, and so to the block around it.
        const int64_t pos = region.empty() ? region.a : region.a - 1;
        SelectionRegion& block = lastBlocks[indentationLevel(view, pos)];
        if (pos < block.a || pos >= block.b)
            block = expandToIndentation(view, pos);
        return block.empty() ? region : block;
    });
}
