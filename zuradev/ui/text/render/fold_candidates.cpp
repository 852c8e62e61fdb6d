#include "zuradev/ui/text/render/fold_candidates.h"

#include "zuradev/ui/text/render/token_visitors.h"

#include <ranges>

namespace
{

constexpr double sameRowTolerance = 0.001;

struct indent_marker
{
    bool blank;
    bool folded;
    int level;
    int64_t position;
    double y;
};

// Makes one marker for each line that shows, as both the renderer and the line visitor of a walk.
class IndentGuideCollector : public NullTextRenderer
{
public:
    void recordIndent(double textTop, float, float, bool blank, uint16_t level, const LevelCounters&)
    {
        if (std::exchange(awaiting, false))
            markers.push_back({ blank, pendingFold, level, 0, textTop });
    }

    void recordFoldMarker(double, double, double) { (awaiting ? pendingFold : markers.back().folded) = true; }

    void visitNewLine(double textTop, double, double, int, SelectionRegion line)
    {
        if (!awaiting && std::abs(markers.back().y - textTop) < sameRowTolerance)
            markers.back().position = line.begin();
        else if (awaiting && pendingFold)
            markers.push_back({ false, true, markers.empty() ? 0 : markers.back().level, line.begin(), textTop });
        awaiting = true;
        pendingFold = false;
    }

    std::vector<indent_marker> markers;

private:
    bool awaiting = true;     // the line has no marker yet
    bool pendingFold = false; // but has shown a fold
};

} // namespace

void findFoldCandidates(TextLayout& layout, const interval2d& area, std::vector<FoldCandidate>* out)
{
    IndentGuideCollector collector;
    visitNewLines(layout, collector, collector, area);
    std::vector<indent_marker>& markers = collector.markers;

    std::optional<int> levelBelow;
    for (indent_marker& marker : markers | std::views::reverse)
    {
        if (!marker.blank)
            levelBelow = marker.level;
        marker.level = levelBelow.value_or(marker.level);
    }

    for (size_t i = 0; i < markers.size(); i++)
    {
        const indent_marker& marker = markers[i];
        const bool startsBlock = i > 0 && i + 1 < markers.size() && markers[i - 1].level < marker.level &&
                                 marker.level <= markers[i + 1].level;
        if (startsBlock && !markers[i - 1].folded)
            out->push_back({ markers[i - 1].y, marker.position, false });
        if (marker.folded)
            out->push_back({ marker.y, marker.position, true });
    }
}
