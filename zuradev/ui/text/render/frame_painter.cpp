#include "zuradev/ui/text/render/frame_painter.h"

#include "zuradev/ui/text/render/annotation_renderer.h"
#include "zuradev/ui/text/render/canvas.h"
#include "zuradev/ui/text/render/selection_renderers.h"
#include "zuradev/ui/text/render/token_visitors.h"
#include "zuradev/ui/text/render/view_style.h"
#include "zuradev/ui/text/render/visible_regions.h"

namespace
{

// How much of a filled region's colour its border has; the rest is the view's background.
constexpr float borderStrength = 0.75f;

Style misspellingStyle()
{
    Style style({ 1, 0, 0, 1 });
    style.underlineColour = style.foreground;
    style.underline = true;
    return style;
}

unsigned whiteSpaceFlag(bool drawn)
{
    return drawn ? unsigned(BaseVisualTextRenderer::drawWhiteSpace) : 0;
}

} // namespace

FramePainter::FramePainter(TextLayout& layout, const Frame& frame, const FrameContents& contents,
                           const ViewStyle& style)
    : layout(layout), frame(frame), contents(contents), style(style), visible(visibleStretches(layout, frame.walked)),
      bound(visible.empty() ? 0 : visible.back().b),
      text(frame, BaseVisualTextRenderer::extendNewlineBackground | whiteSpaceFlag(style.drawWhiteSpace) |
                      (contents.inMinimap ? BaseVisualTextRenderer::plainUnderlines : 0u))
{}

void FramePainter::paint()
{
    MisspellingStyles misspellings(misspellingStyle(), contents.inMinimap);
    if (style.drawDebug)
        debugRender(layout, text, frame.walked, bound);
    else
        render(layout, text, frame.walked, misspellings, bound);

    text.drawBufferedTextBackground();
    drawLineHighlightsAndRulers();
    text.drawBufferedText();

    for (const StyledRegions& styled : contents.regions)
        if (styled.look.drawShape)
            drawRegionShapes(styled);
    drawCurrentSelection();
    for (const StyledRegions& styled : contents.regions)
        if (styled.look.drawEmpty)
            drawEmptyRegions(styled);

    drawGuides();
    if (!contents.inMinimap)
        text.drawBufferedFoldMarkers();

    if (contents.active)
    {
        annotateBrackets();
        annotate(style.tagsOptions, contents.openTag, contents.closeTag);
    }
}

void FramePainter::drawLineHighlightsAndRulers() const
{
    for (const interval2d& row : contents.lineHighlights)
        frame.canvas->drawQuad(row, contents.active ? style.lineHighlight : style.inactiveLineHighlight);
    for (const float x : style.rulers)
        frame.canvas->drawLine({ x, 0 }, { x, std::floor(frame.height()) }, style.rulerColour);
}

void FramePainter::drawRegionShapes(const StyledRegions& styled) const
{
    const RegionStyle& look = styled.look;
    const fcolor& colour = look.style.background;
    const fcolor border = look.fill ? lerp(borderStrength, colour, style.background) : colour;
    drawSelection(*styled.regions, &look.style, { colour, border, look.outline, look.fill }, false);
}

void FramePainter::drawCurrentSelection() const
{
    const Style& selected = contents.findResult ? style.findHighlightStyle
                            : contents.active   ? style.selectionStyle
                                                : style.inactiveSelectionStyle;
    const fcolor& border = contents.active ? style.selectionBorder : style.inactiveSelectionStyle.background;
    drawSelection(contents.selection, &selected, { selected.background, border },
                  style.transparentSelection && !contents.findResult);
}

template <class R>
void FramePainter::drawEach(const SelectionSet& regions, R renderer) const
{
    SelectionSet shown;
    forEachVisibleRegion(visible, regions, [&](SelectionRegion region) { shown.unsafeAdd(region); });
    using StyleHandler = std::is_same<R, TransparentSelectionTextRenderer>::type;
    renderSelectionRegions<R, StyleHandler>(layout, renderer, frame.walked, shown, bound);
}

void FramePainter::drawSelection(const SelectionSet& regions, const Style* regionStyle,
                                 const SelectionShape::Look& look, bool transparent) const
{
    const unsigned flags = whiteSpaceFlag(style.drawWhiteSpaceInSelection);
    if (contents.inMinimap)
        drawEach(regions, SimpleSelectionTextRenderer(frame, regionStyle));
    else if (transparent)
        drawEach(regions, TransparentSelectionTextRenderer(frame, flags, regionStyle, look));
    else
        drawEach(regions, SelectionTextRenderer(frame, flags, regionStyle, look));
}

void FramePainter::drawEmptyRegions(const StyledRegions& styled) const
{
    std::vector<SelectionRegion> marked;
    forEachVisibleRegion(visible, *styled.regions, [&](SelectionRegion region) {
        if (region.empty() || styled.look.markAll)
            marked.emplace_back(region.b, region.b);
    });

    const TokenStorage& storage = layout.storage();
    const UnicodeFont* font = frame.fontLayout.font;
    const std::vector<point> places = layout.caretsToView(marked);
    for (size_t i = 0; i < marked.size(); ++i)
    {
        const point place = places[i];
        const wchar_t under = marked[i].b < storage.size() ? storage.character(marked[i].b) : L' ';
        const float width = font->charWidth(under);
        if (frame.showsRow(place.y - frame.walked.y0) && frame.showsColumns(place.x, place.x + width))
            text.emitCaret(place - point{ 0, frame.area.y0 }, font->lineHeight, width, styled.look.style.background,
                           styled.look.emptyAsUnderline);
    }
}

void FramePainter::drawGuides()
{
    const bool followsCaret = style.indentGuideFlags & (drawActiveGuide | drawStackGuides);
    if (!followsCaret && !(style.indentGuideFlags & drawNormalGuides))
        return;

    const std::optional<int64_t> caret = loneCaret(contents.selection);
    const IndentRecord active =
        contents.active && followsCaret && caret ? indentationAt(layout, *caret) : IndentRecord();
    text.drawBufferedIndentGuides(style, indentationAt(layout, bound), active);
}

void FramePainter::annotateBrackets() const
{
    const SelectionRegion pair = contents.brackets;
    if (pair.empty())
        return;
    const std::optional<int64_t> caret = loneCaret(contents.selection);
    annotate(caret && touchesBracket(pair, *caret) ? style.bracketsOptions : style.bracketContentsOptions,
             { pair.a, pair.a + 1 }, { pair.b - 1, pair.b });
}

void FramePainter::annotate(const HighlightOptions& options, SelectionRegion first, SelectionRegion second) const
{
    if (first.empty())
        return;
    AnnotationRenderer renderer(frame, options);
    for (const SelectionRegion& region : { first, second })
        if (!region.empty())
            renderStyledSelectionRegion(layout, renderer, frame.walked, region, bound);
    frame.fontLayout.font->flushDrawBuffer();
}
