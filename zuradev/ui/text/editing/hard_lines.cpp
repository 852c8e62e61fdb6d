#include "zuradev/ui/text/editing/hard_lines.h"

#include "zuradev/ui/text/buffer/text_buffer.h"
#include "zuradev/ui/text/view/text_buffer_view.h"

namespace
{

// Within this distance a walk over the tokens finds the end of a line sooner than a search through the tree.
constexpr int64_t walkingDistance = 160;

} // namespace

int64_t beginningOfHardLine(const SP<TextBufferView>& view, int64_t pos)
{
    const TokenStorage& text = view->buffer()->storage();
    pos = text.clamped(pos);
    const TokenSequence::Location at = text.find(pos);
    int64_t start = pos - at.offset;
    for (auto token = at.token(); start > pos - walkingDistance; start -= token->length())
        if (start == 0 || (--token)->isNewline())
            return start;
    return text.extractTextPoint(int(text.countNewlinesUntil(pos)), 0);
}

int64_t endOfHardLine(const SP<TextBufferView>& view, int64_t pos)
{
    const TokenStorage& text = view->buffer()->storage();
    pos = text.clamped(pos);
    const TokenSequence::Location at = text.find(pos);
    int64_t end = pos - at.offset;
    for (auto token = at.token(); end < pos + walkingDistance; end += token->length(), ++token)
        if (token.atEnd() || token->isNewline())
            return end;

    const uint32_t row = text.countNewlinesUntil(pos);
    return row == text.countNewlines() ? text.size() : text.extractTextPoint(int(row + 1), 0) - 1;
}

int64_t endOfHardLineIncludingNewline(const SP<TextBufferView>& view, int64_t pos)
{
    return std::min(endOfHardLine(view, pos) + 1, view->buffer()->size());
}

SelectionRegion expandPointToHardLine(const SP<TextBufferView>& view, int64_t pos)
{
    return expandToHardLine(view, { pos, pos });
}

SelectionRegion expandPointToHardLineIncludingNewline(const SP<TextBufferView>& view, int64_t pos)
{
    return expandToHardLineIncludingNewline(view, { pos, pos });
}

SelectionRegion expandToHardLine(const SP<TextBufferView>& view, SelectionRegion region)
{
    return { beginningOfHardLine(view, region.begin()), endOfHardLine(view, region.end()) };
}

SelectionRegion expandToHardLineIncludingNewline(const SP<TextBufferView>& view, SelectionRegion region)
{
    return { beginningOfHardLine(view, region.begin()), endOfHardLineIncludingNewline(view, region.end()) };
}

SelectionRegion expandToShownLine(const SP<TextBufferView>& view, SelectionRegion region)
{
    const SelectionSet& folds = view->foldedRegions();
    for (;;)
    {
        const SelectionRegion lines = expandToHardLine(view, region);
        region = lines;
        // Also those that hide just the line feed before the lines, or the one behind them.
        auto fold = std::partition_point(folds.begin(), folds.end(),
                                         [&](SelectionRegion f) { return f.end() < lines.begin(); });
        for (; fold != folds.end() && fold->begin() <= lines.end(); ++fold)
            region = region.cover(*fold);
        if (region == lines)
            return lines;
    }
}

SelectionRegion expandToShownLineIncludingNewline(const SP<TextBufferView>& view, SelectionRegion region)
{
    const SelectionRegion line = expandToShownLine(view, region);
    return { line.a, std::min(line.b + 1, view->buffer()->size()) };
}

SelectionRegion expandToIntersectingLines(const SP<TextBufferView>& view, SelectionRegion region)
{
    const int64_t start = beginningOfHardLine(view, region.begin());
    const int64_t end = view->buffer()->storage().clamped(region.end());
    const bool endsWithLine = end != start && view->buffer()->character(end - 1) == '\n';
    return { start, endsWithLine ? end : endOfHardLineIncludingNewline(view, end) };
}

void splitIntoLines(const SP<TextBufferView>& view, SelectionRegion region, SelectionSet& out)
{
    const TokenStorage& text = view->buffer()->storage();
    int64_t start = text.clamped(region.begin());
    const int64_t end = text.clamped(region.end());
    if (start == end)
        return out.add({ start, end, region.xpos });

    // Millions of lines would be moved each time that the set grows. Smaller regions leave it to grow by itself.
    if (end - start > std::ssize(out))
        if (const size_t lines = text.countNewlines({ start, end }) + 1; lines > out.size())
            out.reserve(out.size() + lines);

    // A line feed is a token of its own.
    const TokenStorage::Location first = text.find(start);
    int64_t position = start - first.offset;
    for (TokenStorage::TokenIterator token = first.token(); position < end; ++token)
    {
        position += token->length();
        if (token->isNewline())
            out.add({ std::exchange(start, position), position - 1 });
    }
    if (start < end)
        out.add({ start, end, region.xpos });
}

void splitIntoIntersectingLines(const SP<TextBufferView>& view, SelectionRegion region, SelectionSet& out)
{
    splitIntoLines(view, expandToIntersectingLines(view, region), out);
}

void splitSelectionIntoLineRegions(const SP<TextBufferView>& view, SelectionSet& out)
{
    SelectionSet blocks;
    for (const SelectionRegion region : view->selectionSet())
        blocks.add(expandToHardLine(view, region));
    for (const SelectionRegion block : blocks)
        splitIntoLines(view, block, out);
}
