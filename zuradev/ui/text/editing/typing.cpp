#include "zuradev/ui/text/editing/typing.h"

#include "zuradev/ui/text/buffer/text_buffer.h"
#include "zuradev/ui/text/editing/automatic_white_space.h"
#include "zuradev/ui/text/editing/hard_lines.h"
#include "zuradev/ui/text/editing/region_edits.h"
#include "zuradev/ui/text/editing/scoped_action.h"
#include "zuradev/ui/text/editing/show_in_view.h"
#include "zuradev/ui/text/view/text_buffer_view.h"

namespace
{

// Answers the position behind what came.
int64_t typeAt(const SP<TextBufferView>& view, int64_t pos, std::wstring_view text)
{
    while (!text.empty())
    {
        const size_t run = std::min(text.find('\n'), text.size());
        pos += run == 0 ? insertCharacterWithAutoIndent(view, pos, '\n')
                        : view->buffer()->insertCharacters(pos, text.substr(0, run));
        text.remove_prefix(std::max<size_t>(run, 1));
    }
    return pos;
}

// At a caret, up to that many of the following characters go.
void typeAtSelections(const SP<TextBufferView>& view, zevur::usubstring text, int64_t overwritten)
{
    if (view->buffer()->isReadOnly())
        return;
    const ScopedAction action("", view->buffer());
    for (const SelectionRegion region : lastToFirst(view->selectionSet()))
    {
        const int64_t pos = typeAt(view, region.begin(), text.view());
        if (!region.empty())
            view->buffer()->eraseCharacters({ pos, pos + region.size() });
        else if (overwritten > 0)
            view->buffer()->eraseCharacters({ pos, std::min(pos + overwritten, endOfHardLine(view, pos)) });
    }
    finishTyping(view);
}

} // namespace

void insertAndDecodeCharacters(const SP<TextBufferView>& view, zevur::usubstring text)
{
    typeAtSelections(view, text, 0);
}

void overwriteAndDecodeCharacters(const SP<TextBufferView>& view, zevur::usubstring text)
{
    typeAtSelections(view, text, int64_t(text.size()));
}

void rawInsertCharacters(const SP<TextBufferView>& view, const SelectionSet& set, zevur::usubstring text)
{
    TextBuffer& buffer = *view->buffer();
    if (buffer.isReadOnly())
        return;
    const ScopedAction action("", view->buffer());
    SelectionSet regions = set;
    regions.clamp(0, buffer.size());
    for (const SelectionRegion region : lastToFirst(regions))
        typeOver(buffer, region, text);
    translateViewToShowSelectionSet(view, set, false);
}

void replaceCharacters(const SP<TextBufferView>& view, SelectionRegion region, zevur::usubstring text)
{
    TextBuffer& buffer = *view->buffer();
    if (buffer.isReadOnly())
        return;
    const ScopedAction action("", view->buffer());
    region = { buffer.storage().clamped(region.a), buffer.storage().clamped(region.b) };

    const SelectionSet& selection = view->selectionSet();
    const size_t regionsBefore = selection.size();
    const size_t index = size_t(std::lower_bound(selection.begin(), selection.end(), region) - selection.begin());
    const bool wasSelected = index < regionsBefore && selection[index] == region;

    const int64_t count = exchangeText(buffer, region, text, false);
    if (wasSelected && selection.size() == regionsBefore)
        view->mutableSelectionSet().unsafeAssign(index, { region.begin(), region.begin() + count });
}
