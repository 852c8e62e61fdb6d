#include "zuradev/ui/text/editing/tags.h"

#include "zuradev/ui/text/buffer/elements.h"
#include "zuradev/ui/text/buffer/text_buffer.h"
#include "zuradev/ui/text/editing/automatic_white_space.h"
#include "zuradev/ui/text/editing/region_edits.h"
#include "zuradev/ui/text/editing/scoped_action.h"
#include "zuradev/ui/text/view/text_buffer_view.h"

#include <ranges>

void closeTag(const SP<TextBufferView>& view)
{
    TextBuffer& buffer = *view->buffer();
    if (buffer.isReadOnly())
        return;
    const ScopedAction action("", view->buffer());
    std::vector<std::pair<int64_t, std::wstring>> closingTags;
    Elements elements(buffer.storage());
    for (const SelectionRegion region : view->selectionSet())
        if (tag_data open; elements.around(region.b, 0, &open, nullptr, true))
            closingTags.emplace_back(region.b, L"</" + buffer.substr(open.name) + L">");
    for (const auto& [pos, tag] : closingTags | std::views::reverse)
        buffer.insertCharacters(pos, tag);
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
