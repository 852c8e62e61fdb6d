#pragma once

#include "zuradev/ui/text/render/base_visual_text_renderer.h"
#include "zuradev/ui/text/render/indent_guides.h"

// Keeps what one walk finds, so that it can be drawn in layers with other things between them.
class BufferedTextRenderer : public BaseVisualTextRenderer
{
public:
    using BaseVisualTextRenderer::BaseVisualTextRenderer;

    void emit(point p, double xEnd, zevur::usubstring text)
    {
        if (!frame.showsRow(p.y))
            return;
        if (!style->defaultBackground && lastRunEnd && lastRunEnd->y != p.y)
            recordWrapGap(p);
        const bool endsLine = !text.empty() && text.front() == '\n';
        lastRunEnd = endsLine ? std::nullopt : std::optional(point{ xEnd, p.y });
        if (const std::optional<TextRecord> run = shownRun(p, xEnd, text))
            runs.push_back(*run);
    }

    void recordIndent(double textTop, float, float, bool blank, uint16_t level, const LevelCounters& counters)
    {
        indents.push_back({ textTop, blank, level, counters });
    }

    void recordFoldMarker(double x, double textTop, double width) { folds.push_back({ x, textTop, width }); }

    // The layers, from the back.
    void drawBufferedTextBackground() const;
    void drawBufferedText() const;
    void drawBufferedIndentGuides(const ViewStyle& viewStyle, const IndentRecord& following,
                                  const IndentRecord& active);
    void drawBufferedFoldMarkers() const;

private:
    struct FoldRecord
    {
        double x, y, width; // as the walk gives them
    };

    // A background goes on across a wrap: to the end of the row before, and through the indentation of this one.
    void recordWrapGap(point rowStart);

    std::vector<TextRecord> runs;
    std::vector<TextRecord> wrapGaps; // without text
    std::vector<IndentRecord> indents;
    std::vector<FoldRecord> folds;
    std::optional<point> lastRunEnd; // none at the start of a line
};
