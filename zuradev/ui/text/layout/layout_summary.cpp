#include "zuradev/ui/text/layout/layout_summary.h"

#include "zuradev/ui/text/token/token_buffer.h"

LayoutSummary::LayoutSummary(const LayoutTracker& tracker, unsigned layout)
    : fontLayout(tracker.layoutInfo(layout).fontLayout), layout(layout),
      wrapper(tracker.layoutInfo(layout), tracker.widthFont(), recorder)
{}

void LayoutSummary::passSubtree(const TokenBuffer& node)
{
    top += node.layouts[layout].total().height;
    offset += node.totalCharacters();
}

void LayoutSummary::passBuffer(const TokenBuffer& node)
{
    top += node.layouts[layout].own.height;
    offset += node.characters;
}

void LayoutSummary::foundBuffer(const TokenBuffer& node)
{
    const BufferLayout& extents = node.layouts[layout];
    mayPassLines = !extents.own.wrapped && !extents.own.folded;
    wrapper.resume(extents.start, top, offset, node);
    buffer = &node;
}

void LayoutSummary::foundToken(const Token& token, uint32_t offsetInToken)
{
    if (line.index > 0)
        wrapper.resume(WrapState(), top, line.offset, *buffer, line.index);
    for (uint32_t i = line.index; i < index; ++i)
        wrapper.processToken(&(*buffer)[i]);

    // The pen's place holds when nothing of the token shows before the offset: inside a fold, behind the marker.
    recorder.left = recorder.right = { wrapper.state.x, wrapper.textTop() };
    if (offsetInToken > 0)
        wrapper.processPartialToken(&token, token.text().substr(0, offsetInToken));
    viewPoint = { recorder.right.x, recorder.right.y - fontLayout.linePaddingTop };
    lastPiece = { recorder.left.x, viewPoint.y };
    wrapPoint = { wrapper.state.wrapIndent, viewPoint.y + fontLayout.lineAdvance() };
}
