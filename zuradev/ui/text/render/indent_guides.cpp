#include "zuradev/ui/text/render/indent_guides.h"

#include "zuradev/ui/text/render/canvas.h"
#include "zuradev/ui/text/render/token_visitors.h"
#include "zuradev/ui/text/render/view_style.h"

#include <ranges>

namespace
{

constexpr int64_t maxBlankScan = 4000;
constexpr double gapAboveGuide = 2;

// How many of the outer blocks two rows have in common.
int sharedDepths(const IndentRecord& a, const IndentRecord& b)
{
    const auto counted = std::ranges::mismatch(a.counters, b.counters).in1;
    const int both = std::min(a.level, b.level);
    return counted == a.counters.end() ? both : std::min(both, int(counted - a.counters.begin()));
}

void drawGuidesOfRow(const Frame& frame, const ViewStyle& style, const IndentRecord& row, int levelAbove,
                     const IndentRecord& active)
{
    const auto draw = [&](int depth, const fcolor& colour, IndentGuideFlags stipple) {
        const double x = depth * frame.fontLayout.tabWidth, y = frame.toCanvas(row.y);
        if (!frame.showsColumns(x, x))
            return;
        const point from{ x, y + (levelAbove <= depth ? gapAboveGuide : 0) }, to{ x, y + frame.lineAdvance };
        if (style.indentGuideFlags & stipple)
            frame.canvas->drawStippledLine(from, to, colour);
        else
            frame.canvas->drawLine(from, to, colour);
    };

    if (style.indentGuideFlags & drawNormalGuides)
        for (int depth = 0; depth < row.level; depth++)
            draw(depth, style.guide, stippleNormalGuides);

    const int shared = sharedDepths(row, active);
    if (style.indentGuideFlags & drawStackGuides)
        for (int depth = 0; depth < std::min(shared, int(row.counters.size())); depth++)
            draw(depth, style.stackGuide, stippleStackGuides);

    if ((style.indentGuideFlags & drawActiveGuide) && active.level > 0 && shared == active.level)
        draw(active.level - 1, style.activeGuide, stippleActiveGuide);
}

} // namespace

IndentRecord indentationAt(TextLayout& layout, int64_t position)
{
    const TokenStorage& text = layout.storage();
    const int64_t lineStart = text.extractTextPoint(int(text.countNewlinesUntil(position)), 0);
    const auto limit = text.iteratorAt(lineStart + maxBlankScan);
    const auto content =
        std::find_if(text.iteratorAt(lineStart), limit, [](wchar_t c) { return c != ' ' && c != '\t' && c != '\n'; });
    if (content == limit)
        return {};

    IndentGuideRenderer renderer;
    renderCharacter(layout, renderer, {}, content.position());
    return renderer.record;
}

void drawIndentGuides(const Frame& frame, const ViewStyle& style, std::vector<IndentRecord>& rows,
                      const IndentRecord& following, const IndentRecord& active)
{
    const IndentRecord* below = &following;
    for (IndentRecord& row : rows | std::views::reverse)
    {
        if (row.blank)
            row = { row.y, true, below->level, below->counters };
        below = &row;
    }

    int levelAbove = 0;
    for (const IndentRecord& row : rows)
    {
        if (frame.showsRow(row.y))
            drawGuidesOfRow(frame, style, row, levelAbove, active);
        levelAbove = row.level;
    }
}
