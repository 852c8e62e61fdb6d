#include "zuradev/ui/text/layout/text_layout.h"

#include "zuradev/ui/text/layout/area_visitor.h"
#include "zuradev/ui/text/layout/place_finder.h"
#include "zuradev/ui/text/layout/view_to_point_extractor.h"

namespace
{

struct RegionRecorder : CharacterAccumulatingVisitor<RegionRecorder, AreaVisitor>
{
    using CharacterAccumulatingVisitor::CharacterAccumulatingVisitor;

    // The caret may stand at the end of a fold, and an empty row may follow it.
    bool takesUnread(const BufferSpan& span)
    {
        if (span.extents.hidden() && region && y < area.y1)
            region->b = offset + span.characters;
        return CharacterAccumulatingVisitor::takesUnread(span);
    }

    void visitTokens(const TokenBuffer& buffer)
    {
        region = { region ? region->a : offset, offset + buffer.characters };
    }

    std::optional<SelectionRegion> region;
};

point onWholePixels(point exact)
{
    return { std::floor(exact.x + 0.5), std::floor(exact.y + 0.5) };
}

} // namespace

void TextLayout::succeed(SP<TextLayout> old)
{
    assert(!layoutHandle && &old->storage_ == &storage_);
    predecessor = old->layoutHandle ? old : old->predecessor;
}

point TextLayout::viewExtents()
{
    return storage_.layoutExtents(ensureLayoutHandle());
}

SelectionRegion TextLayout::visibleRegion(const interval2d& area)
{
    RegionRecorder recorder({ storage_, prepare(0), area });
    storage_.tokens().root()->visitBuffers(recorder);
    return recorder.region.value_or(SelectionRegion());
}

point TextLayout::pointToView(int64_t offset, double xpos)
{
    return onWholePixels(storage_.pointToView(ensureLayoutHandle(), offset, xpos));
}

std::vector<point> TextLayout::caretsToView(const std::vector<SelectionRegion>& regions)
{
    if (regions.empty())
        return {};
    const int64_t last = storage_.clamped(std::ranges::max(regions, {}, &SelectionRegion::b).b);
    PlaceFinder finder(storage_, prepare(dependsOnScopes(info_) ? last + 1 : 0));
    std::vector<point> places;
    places.reserve(regions.size());
    for (const SelectionRegion& region : regions)
        places.push_back(onWholePixels(finder.find(storage_.clamped(region.b), region.xpos)));
    return places;
}

int64_t TextLayout::viewToPoint(const point& p)
{
    return storage_.viewToPoint(ensureLayoutHandle(), p);
}

std::vector<int64_t> TextLayout::viewToPoints(const std::vector<point>& points)
{
    if (points.empty())
        return {};
    const auto [highest, lowest] = std::ranges::minmax(points, {}, &point::y);
    OffsetFinder finder(storage_, prepare(0), highest.y, lowest.y);
    std::vector<int64_t> offsets;
    offsets.reserve(points.size());
    for (const point& p : points)
        offsets.push_back(finder.find(p));
    return offsets;
}

unsigned TextLayout::prepare(int64_t lexingBound)
{
    const unsigned id = ensureLayoutHandle();
    storage_.updateLexerState(lexingBound);
    storage_.updateLayout();
    return id;
}

unsigned TextLayout::ensureLayoutHandle()
{
    if (layoutHandle)
        return layoutHandle.id();

    if (predecessor && predecessor->ref_count() == 1)
    {
        layoutHandle = std::move(predecessor->layoutHandle);
        storage_.changeLayout(layoutHandle.id(), info_);
    }
    else
        layoutHandle = storage_.addLayout(info_);
    predecessor.reset();
    return layoutHandle.id();
}
