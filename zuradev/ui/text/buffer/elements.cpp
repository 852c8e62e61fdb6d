#include "zuradev/ui/text/buffer/elements.h"

#include "zuradev/ui/text/buffer/tag_reader.h"
#include "zuradev/ui/text/token/token_storage.h"

namespace
{

// For every place in a sequence of tags, the last one before it that opens an element and has no partner in between, or
// -1. An element that lacks its closing tag counts as open even behind the end of the one around it.
template <class Opens, class HaveSameName>
std::vector<int> findEnclosing(size_t count, Opens opens, HaveSameName haveSameName)
{
    struct Start
    {
        int tag = -1;
        bool isPartner = false;
    };
    std::vector<int> enclosing(count + 1, -1);
    std::vector<Start> starts(count); // of the elements that the closing tags end
    for (int i = 0; i < int(count); ++i)
    {
        if (opens(i))
        {
            enclosing[size_t(i) + 1] = i;
            continue;
        }
        int start = i - 1;
        while (start >= 0 && !opens(start) && starts[size_t(start)].isPartner)
            start = starts[size_t(start)].tag - 1;
        if (start >= 0 && !opens(start))
            start = starts[size_t(start)].tag;
        const bool isPartner = start >= 0 && haveSameName(start, i);
        starts[size_t(i)] = { start, isPartner };
        enclosing[size_t(i) + 1] = isPartner ? enclosing[size_t(start)] : start;
    }
    return enclosing;
}

} // namespace

bool Elements::around(int64_t position, int64_t limit, tag_data* open, tag_data* close, bool ignoreTagAtPosition)
{
    constexpr int64_t firstDistance = 4000;

    position = text.clamped(position);
    if (limit == 0)
        limit = text.size();
    const SelectionRegion reach(text.clamped(position - limit), text.clamped(position + limit));
    for (int64_t near = firstDistance;; near *= 2)
    {
        read({ std::max(position - near, reach.a), std::min(position + near, reach.b) });

        // An opening tag at the very start is found from before it.
        const auto liesBefore = [&](const Tag& tag) { return tag.region.a < std::max<int64_t>(position, 1); };
        size_t place = size_t(std::ranges::partition_point(tags, liesBefore) - tags.begin());
        const Tag* here = nullptr;
        if (!ignoreTagAtPosition && place > 0 && tags[place - 1].closing && tags[place - 1].region.contains(position))
            here = &tags[--place];

        int opened = openedBefore[place];
        while (here && opened >= 0 && tags[size_t(opened)].element != here->element)
            opened = openedBefore[size_t(opened)];
        if (opened < 0 && known.holds({ reach.a, position }))
            return false;
        if (opened < 0)
            continue;
        *open = tags[size_t(opened)];
        if (!close)
            return true;

        const int closed = closedFrom[std::max(place, size_t(opened) + 1)];
        if (closed >= 0)
            *close = tags[size_t(closed)];
        if (closed >= 0 || known.holds({ position, reach.b }))
            return closed >= 0 && tags[size_t(closed)].element == tags[size_t(opened)].element;
    }
}

void Elements::read(SelectionRegion region)
{
    if (known.holds(region))
        return;
    known.growTo(region, text.size());
    tags.clear();
    for (const tag_data& tag : readTags(text, known.region()))
        if (!tag.selfClosing)
            tags.push_back({ tag, text.substr(tag.name) });

    const auto mirrored = [last = int(tags.size()) - 1](int i) { return size_t(last - i); };
    const auto haveSameName = [&](size_t a, size_t b) { return tags[a].element == tags[b].element; };
    openedBefore = findEnclosing(
        tags.size(), [&](int i) { return !tags[size_t(i)].closing; }, haveSameName);
    closedFrom = findEnclosing(
        tags.size(), [&](int i) { return tags[mirrored(i)].closing; },
        [&](int a, int b) { return haveSameName(mirrored(a), mirrored(b)); });
    std::ranges::reverse(closedFrom);
    for (int& tag : closedFrom)
        tag = tag < 0 ? -1 : int(mirrored(tag));
}
