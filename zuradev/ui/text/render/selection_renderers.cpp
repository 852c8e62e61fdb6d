#include "zuradev/ui/text/render/selection_renderers.h"

SelectionTextRenderer::SelectionTextRenderer(const Frame& frame, unsigned flags, const Style* selectionStyle,
                                             const SelectionShape::Look& look)
    : BaseVisualTextRenderer(frame, flags), shape(frame.canvas, frame.lineAdvance, look)
{
    setStyle(selectionStyle);
}

void SelectionTextRenderer::emit(point p, double xEnd, zevur::usubstring text)
{
    if (!frame.showsRow(p.y))
        return;
    shape.addRun(lineTop(frame.toCanvas(p.y)), p.x, xEnd);
    if (const std::optional<TextRecord> run = shownRun(p, xEnd, text); run && shape.look.fill)
        runs.push_back(*run);
}

template <class DrawRun>
void SelectionTextRenderer::renderShapeAround(DrawRun drawRun)
{
    shape.drawSelectionShape();
    std::ranges::for_each(runs, drawRun);
    runs.clear();
    frame.fontLayout.font->flushDrawBuffer();
    shape.flushSelectionOutline();
}

void SelectionTextRenderer::renderSelection()
{
    renderShapeAround([this](const TextRecord& run) { drawCharacters(run, frame.fontLayout.font); });
}

void TransparentSelectionTextRenderer::renderSelection()
{
    renderShapeAround([this](const TextRecord& run) { drawTextRun(run); });
}

SimpleSelectionTextRenderer::SimpleSelectionTextRenderer(const Frame& frame, const Style* selectionStyle)
    : BaseVisualTextRenderer(frame, plainUnderlines)
{
    setStyle(selectionStyle);
}

void SimpleSelectionTextRenderer::emit(point p, double xEnd, zevur::usubstring text)
{
    const std::optional<TextRecord> run = shownRun(p, xEnd, text);
    if (!run)
        return;
    if (!row.empty() && row.back().origin.y != run->origin.y)
        renderSelection();
    row.push_back(*run);
}

void SimpleSelectionTextRenderer::renderSelection()
{
    if (row.empty())
        return;
    drawRunBackground({ row.front().origin, row.back().xEnd, {}, style });
    for (const TextRecord& run : row)
        drawTextRun(run);
    row.clear();
    frame.fontLayout.font->flushDrawBuffer();
}
