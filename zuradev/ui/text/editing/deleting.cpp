#include "zuradev/ui/text/editing/deleting.h"

#include "zuradev/ui/text/buffer/text_buffer.h"
#include "zuradev/ui/text/editing/hard_lines.h"
#include "zuradev/ui/text/editing/indentation.h"
#include "zuradev/ui/text/editing/point_iterator.h"
#include "zuradev/ui/text/editing/region_edits.h"
#include "zuradev/ui/text/editing/scoped_action.h"
#include "zuradev/ui/text/editing/selection_queries.h"
#include "zuradev/ui/text/editing/show_in_view.h"
#include "zuradev/ui/text/view/text_buffer_view.h"

namespace
{

bool deletesToTabStops(const SP<TextBufferView>& view)
{
    const BufferOptions& options = view->buffer()->options;
    const auto standsInIndentation = [&](SelectionRegion caret) {
        const int64_t start = beginningOfHardLine(view, caret.b);
        return caret.b <= start + int64_t(whiteSpaceAt(view, start).size());
    };
    return options.useTabStops && options.translateTabsToSpaces &&
           std::ranges::all_of(view->selectionSet(), standsInIndentation);
}

// Goes back over spaces only, but one step at least.
int64_t previousTabStop(const SP<TextBufferView>& view, int64_t caret)
{
    const TextBuffer& buffer = *view->buffer();
    const int64_t previous = prev_point(view, caret);
    const int64_t column = caret - beginningOfHardLine(view, caret);
    if (column == 0 || previous != caret - 1)
        return previous;

    const int64_t stop = previous - (column - 1) % buffer.options.tabSize;
    int64_t pos = caret;
    while (pos > stop && buffer.character(pos - 1) == ' ')
        --pos;
    return std::min(pos, previous);
}

// Erases the selected text or, when there is none, from each caret to where the function says.
void deleteTowards(const SP<TextBufferView>& view, int64_t (*reach)(const SP<TextBufferView>&, int64_t caret))
{
    TextBuffer& buffer = *view->buffer();
    if (buffer.isReadOnly())
        return;
    const ScopedAction action("", view->buffer());
    if (hasNonEmptySelectionRegion(view))
    {
        collapseSelectionRegions(view);
    }
    else
    {
        int64_t intactUntil = buffer.size();
        for (const SelectionRegion caret : lastToFirst(view->selectionSet()))
        {
            if (caret.b > intactUntil)
                continue;
            const SelectionRegion erased(caret.b, reach(view, caret.b));
            buffer.eraseCharacters(erased);
            intactUntil = erased.begin();
        }
    }
    finishTyping(view);
}

} // namespace

void collapseSelectionRegions(const SP<TextBufferView>& view)
{
    const ScopedAction action("", view->buffer());
    for (const SelectionRegion region : lastToFirst(view->selectionSet()))
        view->buffer()->eraseCharacters(region);
}

void deleteCharacters(const SP<TextBufferView>& view)
{
    if (view->buffer()->isReadOnly())
        return;
    const ScopedAction action("", view->buffer(), true);
    collapseSelectionRegions(view);
    translateViewToShowSelection(view, false);
}

void leftDeleteCharacters(const SP<TextBufferView>& view, bool tabStopDelete)
{
    deleteTowards(view, tabStopDelete && deletesToTabStops(view) ? previousTabStop : prev_point);
}

void rightDeleteCharacters(const SP<TextBufferView>& view)
{
    deleteTowards(view, next_point);
}
