#pragma once

#include "zuradev/ui/text/buffer/growing_stretch.h"
#include "zuradev/ui/text/buffer/tags.h"

#include <string>
#include <vector>

// The elements of a text that does not change meanwhile. It remembers the tags that it has read, so asking for each of
// many carets costs one walk through the text.
class Elements
{
public:
    explicit Elements(TokenStorage& text) : text(text) {}

    // The opening tag of the element around the position and, unless close is null, its closing tag. A limit of 0 is
    // none. A closing tag at the position counts as inside its element, unless it is to be ignored.
    bool around(int64_t position, int64_t limit, tag_data* open, tag_data* close, bool ignoreTagAtPosition);

private:
    // A tag that has or needs a partner.
    struct Tag : tag_data
    {
        std::wstring element;
    };

    void read(SelectionRegion region);

    TokenStorage& text;
    GrowingStretch known;
    std::vector<Tag> tags;
    std::vector<int> openedBefore; // for every place between two tags, the opening tag of the element around it
    std::vector<int> closedFrom;   // the same with the closing tag
};
