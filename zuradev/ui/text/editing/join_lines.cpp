#include "zuradev/ui/text/editing/join_lines.h"

#include "zuradev/ui/text/buffer/text_buffer.h"
#include "zuradev/ui/text/editing/hard_lines.h"
#include "zuradev/ui/text/editing/indentation.h"
#include "zuradev/ui/text/editing/region_edits.h"
#include "zuradev/ui/text/editing/region_mapping.h"
#include "zuradev/ui/text/editing/scoped_action.h"
#include "zuradev/ui/text/editing/show_in_view.h"
#include "zuradev/ui/text/view/text_buffer_view.h"

namespace
{

SelectionSet selectedLines(const SP<TextBufferView>& view)
{
    SelectionSet lines;
    splitSelectionIntoLineRegions(view, lines);
    return lines;
}

void joinAt(const SP<TextBufferView>& view, int64_t lineFeed)
{
    TextBuffer& buffer = *view->buffer();
    const SelectionRegion gap = whiteSpaceAround(view, lineFeed).cover(whiteSpaceAround(view, lineFeed + 1));
    const bool needsBlank = gap.a > 0 && !zevur::usubstring(L"([{\"'").find(buffer.character(gap.a - 1));
    exchangeText(buffer, gap, needsBlank ? L" " : L"", false);
}

} // namespace

void joinLines(const SP<TextBufferView>& view)
{
    TextBuffer& buffer = *view->buffer();
    if (buffer.isReadOnly())
        return;
    const ScopedAction action("", view->buffer());
    const bool wasInSight = isAnyCaretInSight(view);
    view->mutableSelectionSet() = mapRegions(view->selectionSet(), [&](SelectionRegion region) {
        return region.empty() ? withCaret(region, false, endOfHardLine(view, region.b)) : region;
    });

    const SelectionSet lines = selectedLines(view);
    unfoldLines(view, lines);
    for (const SelectionRegion line : lastToFirst(lines))
        if (line.b < buffer.size())
            joinAt(view, line.b);
    for (const SelectionRegion line : lastToFirst(selectedLines(view)))
        buffer.eraseCharacters(whiteSpaceAround(view, line.b));
    if (wasInSight)
        translateViewToShowSelection(view, false);
}
