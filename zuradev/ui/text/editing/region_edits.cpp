#include "zuradev/ui/text/editing/region_edits.h"

#include "zuradev/ui/text/buffer/text_buffer.h"
#include "zuradev/ui/text/editing/automatic_white_space.h"
#include "zuradev/ui/text/editing/show_in_view.h"
#include "zuradev/ui/text/view/text_buffer_view.h"

std::vector<SelectionRegion> lastToFirst(const SelectionSet& regions)
{
    return { std::reverse_iterator(regions.end()), std::reverse_iterator(regions.begin()) };
}

void unfoldLines(const SP<TextBufferView>& view, const SelectionSet& lines)
{
    if (view->foldedRegions().empty())
        return;
    std::vector<SelectionRegion> lineFeeds;
    for (const SelectionRegion line : lines)
        lineFeeds.insert(lineFeeds.end(), { { line.a - 1, line.a }, { line.b, line.b + 1 } });
    view->unfold(lineFeeds);
}

int64_t typeOver(TextBuffer& buffer, SelectionRegion region, zevur::usubstring text)
{
    const int64_t count = text.empty() ? 0 : buffer.insertCharacters(region.begin(), text);
    buffer.eraseCharacters({ region.a + count, region.b + count });
    return count;
}

int64_t exchangeText(TextBuffer& buffer, SelectionRegion region, zevur::usubstring text, bool raw)
{
    buffer.eraseCharacters(region);
    return text.empty() ? 0 : buffer.insertCharacters(region.begin(), text, raw);
}

void finishTyping(const SP<TextBufferView>& view)
{
    trimAutomaticWhiteSpace(view);
    updateIndentation(view);
    translateViewToShowSelection(view, false);
}
