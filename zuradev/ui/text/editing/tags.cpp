#include "zuradev/ui/text/editing/tags.h"

#include "zuradev/ui/text/buffer/text_buffer.h"
#include "zuradev/ui/text/editing/automatic_white_space.h"
#include "zuradev/ui/text/editing/region_edits.h"
#include "zuradev/ui/text/editing/scoped_action.h"
#include "zuradev/ui/text/view/text_buffer_view.h"

void closeTag(const SP<TextBufferView>& view)
{
    TextBuffer& buffer = *view->buffer();
    if (buffer.isReadOnly())
        return;
    const ScopedAction action("", view->buffer());
    for (const SelectionRegion region : lastToFirst(view->selectionSet()))
        if (tag_data open; buffer.extractTag(region.b, 0, &open, nullptr, true))
            buffer.insertCharacters(region.b, L"</" + buffer.substr(open.name) + L">");
    trimAutomaticWhiteSpace(view);
    updateIndentation(view);
}

void foldTagAttributes(const SP<TextBufferView>& view)
{
    const TextBuffer& buffer = *view->buffer();
    std::vector<SelectionRegion> attributes;
    tag_data tag;
    for (int64_t pos = 0; pos < buffer.size() && buffer.findTag(pos, true, &tag); pos = tag.region.b + 1)
    {
        int64_t end = tag.region.b - 1;
        while (end > tag.name.b && buffer.character(end - 1) == '/')
            --end;
        if (end - tag.name.b > 1) // more than a blank
            attributes.emplace_back(tag.name.b, end);
    }
    view->fold(attributes);
}
