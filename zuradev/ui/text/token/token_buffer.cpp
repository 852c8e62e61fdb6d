#include "zuradev/ui/text/token/token_buffer.h"

namespace
{

// Room for the next few edits.
constexpr size_t spareTokens = 8;

} // namespace

struct TokenBuffer::Sums
{
    Sums operator-() const { return { -characters, -newlines, -misspellings, -dirtyNodes }; }
    bool operator==(const Sums&) const = default;

    int64_t characters = 0;
    int32_t newlines = 0;
    int32_t misspellings = 0;
    int32_t dirtyNodes = 0;
};

void TokenBuffer::token_list_ops::join(TokenBuffer* before, TokenBuffer* after)
{
    if (before)
        before->next = after;
    if (!after)
        return;
    after->prev = before;
    after->predecessorChanged();
}

TokenBuffer::TokenBuffer(const LayoutTracker* tracker)
    : tracker(tracker), layouts(tracker->layoutCount()), layoutDirty(!layouts.empty()),
      stylerIn(tracker->styler().get()), stylerOut(stylerIn)
{}

std::wstring TokenBuffer::toString() const
{
    std::wstring text;
    text.reserve(characters);
    for (TokenId id : tokens)
        text += tracker->tokenTable()[id].text().view();
    return text;
}

void TokenBuffer::insert(uint32_t index, std::span<const TokenId> added)
{
    assert(index <= tokens.size() && tokens.size() + added.size() <= capacity);
    if (added.empty())
        return;
    if (size_t needed = tokens.size() + added.size(); needed > tokens.capacity())
        tokens.reserve(std::min<size_t>(needed + spareTokens, capacity));
    tokens.insert(tokens.begin() + index, added.begin(), added.end());
    adjustSummary(sumOf(added));
}

void TokenBuffer::erase(uint32_t first, uint32_t last)
{
    assert(first <= last && last <= tokens.size());
    if (first == last)
        return;
    adjustSummary(-sumOf(items().subspan(first, last - first)));
    tokens.erase(tokens.begin() + first, tokens.begin() + last);
    if (tokens.capacity() > tokens.size() + 8 * spareTokens)
        tokens.shrink_to_fit();
}

int64_t TokenBuffer::calculateCharacterOffset() const
{
    int64_t offset = left ? left->totalCharacters() : 0;
    for (const TokenBuffer* node = this; node->parent; node = node->parent)
        if (node == node->parent->right)
            offset += node->parent->totalCharacters() - node->totalCharacters();
    return offset;
}

void TokenBuffer::recalculateMisspellings()
{
    if (int32_t change = sumOf(items()).misspellings - misspellings)
    {
        misspellings += change;
        addToAncestors({ .misspellings = change });
    }
}

void TokenBuffer::prepareToReturn(bool keepsLayouts)
{
    if (!keepsLayouts)
        layouts.assign(tracker->layoutCount(), {});
    // The folds that it knew have gone.
    for (BufferLayout& layout : layouts)
        layout.stale |= layout.own.folded;
    layoutDirty = std::ranges::any_of(layouts, &BufferLayout::stale);
}

void TokenBuffer::stylerChanged()
{
    stylerIn = tracker->styler().get();
    reflowSyntax();
}

void TokenBuffer::check() const
{
    assert(sumOf(items()) == (Sums{ characters, newlines, misspellings }));
    [[maybe_unused]] Sums l = left ? left->subtreeSums() : Sums(), r = right ? right->subtreeSums() : Sums();
    assert(childCharacters == l.characters + r.characters && childNewlines == l.newlines + r.newlines);
    assert(childMisspellings == l.misspellings + r.misspellings && dirtyDescendants == l.dirtyNodes + r.dirtyNodes);
    assert(layouts.size() == tracker->layoutCount());
    for (unsigned id = 0; id < layouts.size(); ++id)
    {
        assert(layouts[id].children == sumOfChildren(id));
        assert(layouts[id].stale ? layoutDirty : !next || next->layouts[id].start == layouts[id].end);
    }
    assert(stylerIn == tracker->styler().get() && stylerOut == stylerIn);
}

TokenBuffer::Sums TokenBuffer::sumOf(std::span<const TokenId> ids) const
{
    Sums sums;
    for (TokenId id : ids)
    {
        const Token& token = tracker->tokenTable()[id];
        sums.characters += token.length();
        sums.newlines += token.isNewline();
        sums.misspellings += !token.spellingOk;
    }
    return sums;
}

TokenBuffer::Sums TokenBuffer::subtreeSums() const
{
    return { totalCharacters(), totalNewlines(), totalMisspellings(), layoutDirty + dirtyDescendants };
}

// Its own tokens have changed by that much.
void TokenBuffer::adjustSummary(const Sums& change)
{
    characters += change.characters;
    newlines += change.newlines;
    misspellings += change.misspellings;
    for (BufferLayout& layout : layouts)
        layout.stale = true;
    bool wasDirty = std::exchange(layoutDirty, true);
    addToAncestors({ change.characters, change.newlines, change.misspellings, !wasDirty });
}

void TokenBuffer::addToAncestors(const Sums& change)
{
    for (TokenBuffer* node = parent; node; node = node->parent)
    {
        node->childCharacters += change.characters;
        node->childNewlines += change.newlines;
        node->childMisspellings += change.misspellings;
        node->dirtyDescendants += change.dirtyNodes;
    }
}

void TokenBuffer::attach(TokenBuffer*& link, TokenBuffer* child)
{
    assert(!link && !child->parent);
    link = child;
    child->parent = this;
    child->addToAncestors(child->subtreeSums());
    calculateChildrenExtents();
}

TokenBuffer* TokenBuffer::disconnect(TokenBuffer*& link)
{
    link->addToAncestors(-link->subtreeSums());
    link->parent = nullptr;
    TokenBuffer* child = std::exchange(link, nullptr);
    calculateChildrenExtents();
    return child;
}

// Takes over what one node hands to the next.
void TokenBuffer::predecessorChanged()
{
    for (unsigned id = 0; id < layouts.size(); ++id)
        startLayoutAt(id, prev ? prev->layouts[id].end : WrapState());
    stylerIn = prev ? prev->stylerOut : tracker->styler().get();
    reflowSyntax();
}

void TokenBuffer::startLayoutAt(unsigned id, const WrapState& state)
{
    BufferLayout& layout = layouts[id];
    if (!layout.stale && layout.start == state)
        return;
    layout.start = state;
    layout.stale = true;
    if (!std::exchange(layoutDirty, true))
        addToAncestors({ .dirtyNodes = 1 });
}

void TokenBuffer::reflowSyntax()
{
    calculateSyntax();
    for (TokenBuffer* node = next; node && node->stylerIn != node->prev->stylerOut; node = node->next)
    {
        node->stylerIn = node->prev->stylerOut;
        node->calculateSyntax();
    }
}
