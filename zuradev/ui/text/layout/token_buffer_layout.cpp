// How the nodes of the token tree are measured, and keep the sums of their extents.
#include "zuradev/ui/text/layout/token_word_wrapper.h"
#include "zuradev/ui/text/token/token_buffer.h"

namespace
{

struct HorizontalExtentsTrackingRenderer : NullTextRenderer
{
    void emit(point, double xEnd, zevur::usubstring) { width = std::max(width, xEnd); }

    double width = 0;
};

// The tokens of a large text are spread over more memory than the caches hold, and a walk would mostly wait for them.
// So each step asks for the token that the same step will need in the next node.
void walkOver(const TokenBuffer& node, TokenWordWrapper<HorizontalExtentsTrackingRenderer>& wrapper)
{
    const TokenTable& table = node.tracker->tokenTable();
    const std::span<const TokenId> tokens = node.items(), coming = node.next ? node.next->items() : tokens;
    for (size_t i = 0; i < tokens.size(); ++i)
    {
        if (i < coming.size())
            __builtin_prefetch(&table[coming[i]]);
        wrapper.processToken(&table[tokens[i]]);
    }
}

// The next node is not told of blocks that begin and end in this one. So it numbers its own from somewhere else, or an
// edit here could give two neighbouring blocks one number.
void scatterClosedBlocks(WrapState& end)
{
    for (size_t depth = end.indentLevel; depth < end.levelCounters.size(); ++depth)
        end.levelCounters[depth] = uint16_t(end.levelCounters[depth] * 25173u + 13849u);
}

int32_t countDirty(const TokenBuffer* subtree)
{
    return subtree ? subtree->countDirtyNodes() : 0;
}

} // namespace

void TokenBuffer::invalidateLayout(unsigned id, const LayoutTest& isAffected, int64_t offset)
{
    if (!isAffected(layouts[id].total(), { offset, offset + totalCharacters() }))
        return;
    if (left)
    {
        left->invalidateLayout(id, isAffected, offset);
        offset += left->totalCharacters();
    }
    if (isAffected(layouts[id].own, { offset, offset + characters }))
        layoutDirty = layouts[id].stale = true;
    if (right)
        right->invalidateLayout(id, isAffected, offset + characters);
    dirtyDescendants = countDirty(left) + countDirty(right);
}

// A node can make only its successor dirty, which lies to its right or above it: the walk is still to come there.
// The sums are taken once on the way back, so a whole document costs no walk to the root for each node.
void TokenBuffer::updateLayout(int64_t offset)
{
    if (countDirty(this) == 0)
        return;
    if (left)
    {
        left->updateLayout(offset);
        offset += left->totalCharacters();
    }
    if (layoutDirty)
        reflowLayout(offset);
    if (right)
        right->updateLayout(offset + characters);

    dirtyDescendants = 0;
    for (unsigned id = 0; id < layouts.size(); ++id)
        layouts[id].children = sumOfChildren(id);
}

void TokenBuffer::layOutStretch(const TokenBuffer* end)
{
    int64_t offset = calculateCharacterOffset();
    for (unsigned id = 0; id < layouts.size(); ++id)
        if (prev && layouts[id].stale)
            layouts[id].start = guessStart(id, offset);

    for (TokenBuffer* node = this; node != end; offset += node->characters, node = node->next)
        for (unsigned id = 0; id < layouts.size(); ++id)
        {
            if (!node->layouts[id].stale)
                continue;
            node->calculateLayout(id, offset);
            if (node->next != end && node->next->layouts[id].stale)
                node->next->layouts[id].start = node->layouts[id].end;
        }
}

// What the last line before this node leads to, if the blocks around it are those of the last layout.
WrapState TokenBuffer::guessStart(unsigned id, int64_t offset) const
{
    uint32_t first = prev->tokenCount();
    while (first > 0 && !(*prev)[first - 1].isNewline())
        offset -= (*prev)[--first].length();

    NullTextRenderer nobody;
    TokenWordWrapper wrapper(tracker->layoutInfo(id), tracker->widthFont(), nobody);
    const WrapState& old = layouts[id].start;
    wrapper.resume({ .indentLevel = old.indentLevel, .levelCounters = old.levelCounters }, 0, offset, *prev, first);
    for (uint32_t i = first; i < prev->tokenCount(); ++i)
        wrapper.processToken(&(*prev)[i]);
    return wrapper.state;
}

void TokenBuffer::joinStretches()
{
    for (TokenBuffer* node = this; node->next; node = node->next)
        for (unsigned id = 0; id < layouts.size(); ++id)
            node->next->startLayoutAt(id, node->layouts[id].end);
}

void TokenBuffer::reflowLayout(int64_t offset)
{
    for (unsigned id = 0; id < layouts.size(); ++id)
    {
        if (!layouts[id].stale)
            continue;
        calculateLayout(id, offset);
        if (next)
            next->startLayoutAt(id, layouts[id].end);
    }
    layoutDirty = false;
}

void TokenBuffer::calculateLayout(unsigned id, int64_t offset)
{
    BufferLayout& layout = layouts[id];
    HorizontalExtentsTrackingRenderer extents;
    TokenWordWrapper wrapper(tracker->layoutInfo(id), tracker->widthFont(), extents);
    wrapper.resume(layout.start, 0, offset, *this);

    const bool folded = wrapper.foldCursor().touches(offset + characters);
    if (!wrapper.foldCursor().covers(offset, offset + characters))
        walkOver(*this, wrapper);

    layout.own = { wrapper.y, extents.width, wrapper.wrapped, folded };
    layout.end = wrapper.state;
    scatterClosedBlocks(layout.end);
    layout.stale = false;
}

LayoutExtents TokenBuffer::sumOfChildren(unsigned id) const
{
    auto total = [id](const TokenBuffer* child) { return child ? child->layouts[id].total() : LayoutExtents(); };
    return total(left) + total(right);
}

void TokenBuffer::calculateChildrenExtents()
{
    for (unsigned id = 0; id < layouts.size(); ++id)
        calculateChildrenExtents(id);
}

void TokenBuffer::calculateChildrenExtents(unsigned id)
{
    const LayoutExtents sum = sumOfChildren(id);
    if (std::exchange(layouts[id].children, sum) != sum && parent)
        parent->calculateChildrenExtents(id);
}
