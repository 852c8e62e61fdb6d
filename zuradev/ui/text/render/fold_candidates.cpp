#include "zuradev/ui/text/render/fold_candidates.h"

#include "zuradev/ui/text/render/indent_guides.h"
#include "zuradev/ui/text/render/token_visitors.h"
#include "zuradev/ui/text/selection/region_cursor.h"

#include <ranges>

namespace
{

// So many lines of one depth make a block.
constexpr size_t linesOfBlock = 2;

// A line that begins a row. A fold may end in a later line, which then goes on in that row.
struct ShownLine
{
    double y;
    int64_t start;
    bool folded = false; // a fold begins in it
    bool blank = false;
    int level = 0;
};

// Finds the lines as both the renderer and the line visitor of a walk.
class LineCollector : public NullTextRenderer
{
public:
    explicit LineCollector(const SelectionSet& folds) : folds(folds) {}

    void recordIndent(double, float, float, bool blank, uint16_t level, const LevelCounters&)
    {
        if (!indent)
            indent = { .blank = blank, .level = level };
    }

    void visitNewLine(double textTop, double top, double bottom, int, SelectionRegion line)
    {
        const std::optional<IndentRecord> own = std::exchange(indent, {});
        if (bottom <= top)
            return;
        const bool folded = RegionCursor(folds, line.begin()).touches(line.end());
        if (own)
            lines.push_back({ textTop, line.begin(), folded, own->blank, own->level });
        else if (folded)
            lines.push_back({ textTop, line.begin(), folded, false, lines.empty() ? 0 : lines.back().level });
    }

    std::vector<ShownLine> lines;

private:
    const SelectionSet& folds;
    std::optional<IndentRecord> indent; // of the line that the walk is in, once it is known
};

int64_t nextShownLine(const TextLayout& layout, int64_t position)
{
    const TokenStorage& text = layout.storage();
    while (true)
    {
        const int64_t next = text.extractTextPoint(int(text.countNewlinesUntil(position)) + 1, 0);
        const SelectionRegion fold = RegionCursor(layout.info().folds->regions, next - 1).current();
        if (fold.a >= next || next == text.size())
            return next;
        position = fold.b;
    }
}

// The walk ends with the area, but the next lines may lie far below that.
void addLinesBelow(TextLayout& layout, std::vector<ShownLine>& lines)
{
    for (size_t i = 0; i < linesOfBlock; i++)
    {
        const int64_t start = nextShownLine(layout, lines.back().start);
        if (start == layout.storage().size())
            return;
        lines.push_back({ .start = start, .level = indentationAt(layout, start).level });
    }
}

} // namespace

void findFoldCandidates(TextLayout& layout, const interval2d& area, std::vector<FoldCandidate>* out)
{
    LineCollector collector(layout.info().folds->regions);
    visitNewLines(layout, collector, collector, area);
    std::vector<ShownLine>& lines = collector.lines;
    const size_t shown = lines.size();
    if (shown > 0)
        addLinesBelow(layout, lines);

    int levelBelow = 0;
    for (ShownLine& line : lines | std::views::reverse)
        levelBelow = line.level = line.blank ? levelBelow : line.level;

    const auto startsBlock = [&](size_t i) {
        return i + linesOfBlock < lines.size() && lines[i].level < lines[i + 1].level &&
               lines[i + 1].level <= lines[i + 2].level;
    };
    for (size_t i = 0; i < shown; i++)
    {
        if (lines[i].folded)
            out->push_back({ lines[i].y, lines[i].start, true });
        else if (startsBlock(i))
            out->push_back({ lines[i].y, lines[i + 1].start, false });
    }
}
