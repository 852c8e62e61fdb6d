// The layouts of a token storage, and the questions about them.
#include "zuradev/ui/text/layout/layout_summary.h"
#include "zuradev/ui/text/layout/view_to_point_extractor.h"
#include "zuradev/ui/text/token/token_storage.h"

namespace
{

bool everything(const LayoutExtents&, SelectionRegion)
{
    return true;
}

} // namespace

LayoutHandle TokenStorage::addLayout(const LayoutInfo& info)
{
    LayoutHandle handle = registerLayout(info);
    offerWidthFont(info.fontLayout.font);
    for (TokenBuffer* node = buffers.first(); node; node = node->next)
        node->layouts.emplace_back();
    buffers.root()->invalidateLayout(handle.id(), everything);
    return handle;
}

void TokenStorage::changeLayout(unsigned id, const LayoutInfo& info)
{
    ++nodeRevision_;
    const LayoutInfo old = std::exchange(layouts[id], info);
    offerWidthFont(info.fontLayout.font);
    if (info.fontLayout != old.fontLayout || info.indentSubsequentLines != old.indentSubsequentLines)
        return buffers.root()->invalidateLayout(id, everything);

    if (info.wrapWidth != old.wrapWidth)
        buffers.root()->invalidateLayout(id, [&](const LayoutExtents& extents, SelectionRegion) {
            return extents.wrapped || extents.width >= info.wrapWidth;
        });

    // The old folds stopped following edits when they were replaced, so only the nodes know where those were.
    if (info.folds != old.folds)
        buffers.root()->invalidateLayout(id, [&](const LayoutExtents& extents, SelectionRegion text) {
            return extents.folded || FoldCursor(info.folds->regions, text.a).touches(text.b);
        });
}

void TokenStorage::removeLayout(unsigned id)
{
    unregisterLayout(id);
    for (TokenBuffer* node = buffers.first(); node; node = node->next)
    {
        node->layouts.erase(node->layouts.begin() + id);
        node->layouts.shrink_to_fit();
    }
}

point TokenStorage::layoutExtents(unsigned id)
{
    updateLayout();
    const LayoutExtents extents = buffers.root()->layouts[id].total();
    return { extents.width, extents.height + layouts[id].fontLayout.lineAdvance() };
}

point TokenStorage::pointToView(unsigned id, int64_t offset, double xpos)
{
    const bool mayChangeRow = xpos != SelectionRegion::noXpos;
    offset = clamped(offset);
    updateLexerState(offset + mayChangeRow);
    updateLayout();

    const point padding = { 0, std::max(0.0f, layouts[id].fontLayout.linePaddingTop) };
    if (offset == size())
        return padding + point{ buffers.last()->layouts[id].end.x, buffers.root()->layouts[id].total().height };

    LayoutSummary summary(*this, id);
    const Location location = summarise(offset, summary);
    summary.foundToken(*location.token(), location.offset);
    const point here = padding + summary.viewPoint;
    const auto isNearer = [&](double x) { return std::abs(x - xpos) < std::abs(here.x - xpos); };
    const double left = summary.wrapPoint.x, right = left + layouts[id].fontLayout.tabWidth;
    if (!mayChangeRow || location.token()->isNewline() || !isNearer(std::clamp(xpos, left, right)))
        return here;

    // Only the character itself tells whether it begins a row, and how far that is indented.
    LayoutSummary behind(*this, id);
    summarise(offset, behind);
    behind.foundToken(*location.token(), location.offset + 1);
    const point there = padding + behind.lastPiece;
    return there.y != here.y && isNearer(there.x) ? there : here;
}

int64_t TokenStorage::viewToPoint(unsigned id, const point& p)
{
    updateLayout();
    ViewToPointExtractor extractor(*this, id, p);
    buffers.root()->visitBuffers(extractor);
    return clamped(extractor.nearest().value_or(p.y > 0 ? size() : 0));
}
