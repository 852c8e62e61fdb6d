#include "zuradev/ui/text/render/visible_regions.h"

#include "zuradev/ui/text/render/token_visitors.h"

namespace
{

struct StretchRecorder : CharacterAccumulatingVisitor<StretchRecorder, AreaVisitor>
{
    using CharacterAccumulatingVisitor::CharacterAccumulatingVisitor;

    void visitTokens(const TokenBuffer& buffer)
    {
        if (stretches.empty() || stretches.back().b != offset)
            stretches.emplace_back(offset, offset);
        stretches.back().b += buffer.characters;
    }

    std::vector<SelectionRegion> stretches;
};

} // namespace

std::pair<size_t, size_t> visibleRegions(SelectionRegion visible, const SelectionSet& regions)
{
    const auto first = std::partition_point(regions.begin(), regions.end(),
                                            [&](SelectionRegion r) { return r.end() < visible.begin(); });
    const auto last =
        std::partition_point(first, regions.end(), [&](SelectionRegion r) { return r.begin() <= visible.end(); });
    return { first - regions.begin(), last - regions.begin() };
}

std::vector<SelectionRegion> visibleStretches(TextLayout& layout, const interval2d& area)
{
    StretchRecorder recorder(preparedLayer(layout, area, 0));
    visitLayout(layout, recorder);
    return std::move(recorder.stretches);
}
