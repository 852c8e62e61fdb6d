// Feed the part of a layout that lies in an area to a renderer R, whose y then counts from the top of that area.
//
// R has the operations of NullTextRenderer. The styled walks also call R::setStyle(const Style*) before the first piece
// and at each change; such a style lasts as long as the colour scheme, or as the MisspellingStyles that gave it.
// The bound says how far the text must be lexed.
#pragma once

#include "zuradev/ui/text/layout/area_visitor.h"
#include "zuradev/ui/text/layout/place_finder.h"
#include "zuradev/ui/text/layout/text_layout.h"
#include "zuradev/ui/text/layout/token_word_wrapper.h"
#include "zuradev/ui/text/render/region_clipper.h"
#include "zuradev/ui/text/render/token_styles.h"
#include "zuradev/ui/text/style/styler.h"

// A visitor that takes the layout walk up at each buffer.
template <class Derived, class R, class V>
class WalkingVisitor : public CharacterAccumulatingVisitor<Derived, V>
{
public:
    WalkingVisitor(const V& layer, R& renderer)
        : CharacterAccumulatingVisitor<Derived, V>(layer), renderer(renderer),
          wrapper(layer.info, layer.tracker.widthFont(), renderer)
    {}

protected:
    double rowTop() const { return this->y - this->area.y0; }
    void resumeAt(const TokenBuffer& buffer)
    {
        wrapper.resume(buffer.layouts[this->layout].start, rowTop(), this->offset, buffer);
    }

    void setStyle(const Style* next)
    {
        if (std::exchange(style, next) != next)
            renderer.setStyle(next);
    }

    R& renderer;
    TokenWordWrapper<R> wrapper;

private:
    const Style* style = nullptr;
};

// Every token, in the style of its scope or of a misspelling.
template <class R>
class Renderer : public WalkingVisitor<Renderer<R>, R, AreaVisitor>
{
public:
    Renderer(const AreaVisitor& layer, R& renderer, MisspellingStyles& misspellings)
        : Renderer::WalkingVisitor(layer, renderer), misspellings(misspellings)
    {}

    void visitTokens(const TokenBuffer& buffer)
    {
        this->resumeAt(buffer);
        for (uint32_t i = 0; i < buffer.tokenCount(); ++i)
        {
            const Token& token = buffer[i];
            const Style* style = buffer.stylerIn->style(token.scope());
            this->setStyle(token.spellingOk ? style : misspellings.misspellingStyleFor(style));
            this->wrapper.processToken(&token);
        }
    }

private:
    MisspellingStyles& misspellings;
};

// Every token, in colours that show where tokens and buffers end.
template <class R>
class DebugRenderer : public WalkingVisitor<DebugRenderer<R>, R, AreaVisitor>
{
public:
    using DebugRenderer::WalkingVisitor::WalkingVisitor;

    void visitTokens(const TokenBuffer& buffer)
    {
        this->resumeAt(buffer);
        for (uint32_t i = 0; i < buffer.tokenCount(); ++i)
        {
            this->setStyle(debugStyle(visited, i));
            this->wrapper.processToken(&buffer[i]);
        }
        ++visited;
    }

private:
    uint32_t visited = 0;
};

// Whether a RegionRenderer tells its renderer the styles of the tokens.
using DefaultStyleHandler = std::true_type;
using NullStyleHandler = std::false_type;

// The tokens of some regions, clipped to them. One walk shows them all, however many lie in one token.
template <class R, class V, class StyleHandler>
class RegionRenderer : public WalkingVisitor<RegionRenderer<R, V, StyleHandler>, RegionClipper<R>, SelectionVisitor<V>>
{
public:
    RegionRenderer(const V& layer, RegionClipper<R>& clipper)
        : RegionRenderer::WalkingVisitor({ layer, clipper.regions() }, clipper)
    {}

    // What is passed beside the area comes as one piece without text, so that the region's shape has no gap.
    bool takesUnread(const BufferSpan& span)
    {
        this->renderer.advanceTo(this->offset);
        if (this->skips(span))
            return true;
        const std::optional<RowStretch> stretch = this->stretchBesideArea(span);
        if (!stretch)
            return false;
        handleStyle(span.node, span.node[0]);
        this->renderer.emitUnread({ stretch->x0, this->rowTop() + this->info.fontLayout.linePaddingTop }, stretch->x1);
        return true;
    }

    void visitTokens(const TokenBuffer& buffer)
    {
        this->resumeAt(buffer);
        const int64_t end = this->offset + buffer.characters;
        for (uint32_t i = 0; i < buffer.tokenCount() && this->regions.touches(end); ++i)
        {
            const Token& token = buffer[i];
            this->renderer.enter(token, this->wrapper.position);
            handleStyle(buffer, token);
            this->wrapper.processToken(&token);
            this->renderer.advanceTo(this->wrapper.position);
        }
    }

private:
    void handleStyle(const TokenBuffer& buffer, const Token& token)
    {
        if constexpr (StyleHandler::value)
            this->setStyle(buffer.stylerIn->style(token.scope()));
    }
};

// Every token, and after each line L::visitNewLine(textTop, top, bottom, row, region). The region includes the line
// feed. A line that begins inside a fold has no height, or is left out.
template <class R, class L>
class LineStartExtractor : public WalkingVisitor<LineStartExtractor<R, L>, R, AreaVisitor>
{
public:
    LineStartExtractor(const AreaVisitor& layer, R& renderer, L& lines, TokenStorage& storage)
        : LineStartExtractor::WalkingVisitor(layer, renderer), lines(lines), storage(storage)
    {}

    bool takesUnread(const BufferSpan& span)
    {
        if (!this->skips(span))
            return this->stretchWithinRow(span).has_value();
        if (span.newlines > 0 && lineStart)
            endLine(storage.extractTextPoint(row + 1, 0), this->rowTop());
        if (span.newlines > 0)
            lineStart.reset();
        row += span.newlines;
        return true;
    }

    void visitTokens(const TokenBuffer& buffer)
    {
        if (!lineStart)
            findLineStart();
        this->resumeAt(buffer);
        for (uint32_t i = 0; i < buffer.tokenCount(); ++i)
        {
            this->wrapper.processToken(&buffer[i]);
            if (!buffer[i].isNewline())
                continue;
            // Unless it is folded, the line feed has moved the walk to the next row.
            const bool folded = this->wrapper.foldCursor().touches(this->wrapper.position);
            endLine(this->wrapper.position, this->wrapper.y - (folded ? 0 : this->lineAdvance));
            ++row;
        }
    }

    // To be called after the walk, for the line that it has left open.
    void finish()
    {
        if (lineStart)
            endLine(this->offset, this->rowTop());
    }

private:
    // The line may have begun far above the area.
    void findLineStart()
    {
        lineStart = storage.extractTextPoint(row, 0);
        lineTop = -this->area.y0;
        if (row == 0)
            return;
        lineTop += PlaceFinder(storage, this->layout).findRowTop(*lineStart - 1).y + this->lineAdvance;
    }

    void endLine(int64_t end, double lastRowTop)
    {
        const double bottom = lastRowTop + this->lineAdvance;
        lines.visitNewLine(lineTop + this->info.fontLayout.linePaddingTop, lineTop, bottom, row,
                           SelectionRegion(*lineStart, end));
        lineStart = end;
        lineTop = bottom;
    }

    L& lines;
    TokenStorage& storage;
    int row = 0;
    std::optional<int64_t> lineStart; // none when the line began in what was skipped
    double lineTop = 0;
};

template <class Visitor>
void visitLayout(TextLayout& layout, Visitor&& visitor)
{
    layout.storage().tokens().root()->visitBuffers(visitor);
}

template <class V = AreaVisitor>
V preparedLayer(TextLayout& layout, const interval2d& area, int64_t bound)
{
    return { layout.storage(), layout.prepare(bound), area };
}

template <class R>
void render(TextLayout& layout, R& renderer, const interval2d& area, MisspellingStyles& misspellings, int64_t bound)
{
    visitLayout(layout, Renderer<R>(preparedLayer(layout, area, bound), renderer, misspellings));
}

template <class R>
void debugRender(TextLayout& layout, R& renderer, const interval2d& area, int64_t bound)
{
    visitLayout(layout, DebugRenderer<R>(preparedLayer(layout, area, bound), renderer));
}

// Calls R::renderSelection at the end of each region.
template <class R, class StyleHandler = NullStyleHandler, class Layer = AreaVisitor>
void renderSelectionRegions(TextLayout& layout, R& renderer, const interval2d& area, const SelectionSet& regions,
                            int64_t bound)
{
    RegionClipper<R> clipper(renderer, regions, layout.info().fontLayout.font);
    using Visitor = RegionRenderer<R, Layer, StyleHandler>;
    visitLayout(layout, Visitor(preparedLayer<Layer>(layout, area, bound), clipper));
    clipper.finish();
}

template <class R>
void renderSelectionRegion(TextLayout& layout, R& renderer, const interval2d& area, SelectionRegion region,
                           int64_t bound)
{
    renderSelectionRegions(layout, renderer, area, SelectionSet(region), bound);
}

template <class R>
void renderStyledSelectionRegion(TextLayout& layout, R& renderer, const interval2d& area, SelectionRegion region,
                                 int64_t bound)
{
    renderSelectionRegions<R, DefaultStyleHandler>(layout, renderer, area, SelectionSet(region), bound);
}

// Renders the character wherever it is, also outside the area.
template <class R>
void renderCharacter(TextLayout& layout, R& renderer, const interval2d& area, int64_t position)
{
    using Layer = NonDiscriminatingAreaVisitor;
    renderSelectionRegions<R, NullStyleHandler, Layer>(layout, renderer, area, SelectionSet({ position, position + 1 }),
                                                       0);
}

template <class R, class L>
void visitNewLines(TextLayout& layout, R& renderer, L& lines, const interval2d& area)
{
    LineStartExtractor<R, L> extractor(preparedLayer(layout, area, 0), renderer, lines, layout.storage());
    visitLayout(layout, extractor);
    extractor.finish();
}
