// The layers from which the visitors of a laid-out token tree are put together. Each says what it has no need of.
#pragma once

#include "px/geometry.h"
#include "zuradev/ui/text/selection/region_cursor.h"
#include "zuradev/ui/text/token/token_buffer.h"

#include <optional>

// What a visitor may skip at once: the tokens of a node, or those of its whole subtree.
struct BufferSpan
{
    static BufferSpan ownOf(const TokenBuffer& node, unsigned layout)
    {
        return { node, false, node.layouts[layout].own, node.characters, node.newlines };
    }

    static BufferSpan subtreeOf(const TokenBuffer& node, unsigned layout)
    {
        return { node, true, node.layouts[layout].total(), node.totalCharacters(), node.totalNewlines() };
    }

    const TokenBuffer& first() const { return outermost(&TokenBuffer::left); }
    const TokenBuffer& last() const { return outermost(&TokenBuffer::right); }

    const TokenBuffer& node;
    bool withChildren;
    LayoutExtents extents;
    int64_t characters;
    int32_t newlines;

private:
    const TokenBuffer& outermost(TokenBuffer* TokenBuffer::*side) const
    {
        const TokenBuffer* at = &node;
        while (withChildren && at->*side)
            at = at->*side;
        return *at;
    }
};

// A part of one row, from and to an x.
struct RowStretch
{
    double x0, x1;
};

// Knows where a walk over a layout that is up to date has come to.
struct BaseVisitor
{
    BaseVisitor(const LayoutTracker& tracker, unsigned layout, const interval2d& area)
        : tracker(tracker), info(tracker.layoutInfo(layout)), layout(layout), area(area),
          lineAdvance(info.fontLayout.lineAdvance())
    {}

    void pass(const BufferSpan& span)
    {
        y += span.extents.height;
        offset += span.characters;
    }

    const LayoutTracker& tracker;
    const LayoutInfo& info;
    const unsigned layout;
    const interval2d area;
    const float lineAdvance;
    double y = 0;       // the top of the row in which the next buffer begins
    int64_t offset = 0; // of its first character
};

struct NonDiscriminatingAreaVisitor : BaseVisitor
{
    using BaseVisitor::BaseVisitor;

    bool skips(const BufferSpan&) const { return false; }
    std::optional<RowStretch> stretchBesideArea(const BufferSpan&) const { return {}; }
};

// Has no need of what lies above or below its area, or inside a fold.
struct AreaVisitor : BaseVisitor
{
    using BaseVisitor::BaseVisitor;

    // The row in which a span ends is not part of its height.
    bool skips(const BufferSpan& span) const
    {
        return y >= area.y1 || y + span.extents.height < area.y0 - lineAdvance || span.extents.hidden();
    }

    // Where a span lies that is nothing but words in the middle of one row. A line may be megabytes long, so visitors
    // pass these unread where they can.
    std::optional<RowStretch> stretchWithinRow(const BufferSpan& span) const
    {
        if (span.extents.height > 0 || span.extents.folded)
            return {};
        const WrapState &start = span.first().layouts[layout].start, &end = span.last().layouts[layout].end;
        if (start.x == 0 || start.lineHasContent != end.lineHasContent)
            return {};
        return RowStretch{ start.x, end.x };
    }

    // The same, when it lies so far to one side that no glyph reaches in.
    std::optional<RowStretch> stretchBesideArea(const BufferSpan& span) const
    {
        const double overhang = 2 * lineAdvance;
        const std::optional<RowStretch> stretch = stretchWithinRow(span);
        return stretch && (stretch->x1 + overhang < area.x0 || stretch->x0 - overhang > area.x1) ? stretch
                                                                                                 : std::nullopt;
    }
};

// Has no need of what lies outside some regions either. Whoever owns the cursor moves it along.
template <class V>
struct SelectionVisitor : V
{
    SelectionVisitor(const V& layer, const RegionCursor& regions) : V(layer), regions(regions) {}

    bool skips(const BufferSpan& span) const
    {
        return !regions.touches(this->offset + span.characters) || V::skips(span);
    }

    // Where a region begins and ends in a row is known only from the tokens.
    std::optional<RowStretch> stretchBesideArea(const BufferSpan& span) const
    {
        return regions.current().contains({ this->offset, this->offset + span.characters }) ? V::stretchBesideArea(span)
                                                                                            : std::nullopt;
    }

    const RegionCursor& regions;
};

// Turns a layer V into a visitor for TokenBuffer::visitBuffers, which keeps its place through all that it skips.
// The derived class has visitTokens(buffer), and may hide takesUnread(span) to deal with a span itself.
template <class Derived, class V>
struct CharacterAccumulatingVisitor : V
{
    explicit CharacterAccumulatingVisitor(const V& layer) : V(layer) {}

    bool takesUnread(const BufferSpan& span) const { return this->skips(span) || this->stretchBesideArea(span); }

    bool skipSubtree(const TokenBuffer& node) { return skip(BufferSpan::subtreeOf(node, this->layout)); }
    bool skipBuffer(const TokenBuffer& node) { return skip(BufferSpan::ownOf(node, this->layout)); }

    void visitBuffer(const TokenBuffer& node)
    {
        static_cast<Derived*>(this)->visitTokens(node);
        this->pass(BufferSpan::ownOf(node, this->layout));
    }

private:
    bool skip(const BufferSpan& span)
    {
        if (!static_cast<Derived*>(this)->takesUnread(span))
            return false;
        this->pass(span);
        return true;
    }
};
