#pragma once

#include "zuradev/ui/text/selection/selection_region.h"
#include "zuradev/ui/text/token/buffer_layout.h"
#include "zuradev/ui/text/token/layout_tracker.h"
#include "zuradev/ui/text/token/node_memory.h"
#include "zuradev/ui/text/token/tree_list.h"

#include <span>

// A node of a document's tree: some hundred tokens in text order, with sums over them and over the nodes below, by
// which an offset, a row or a misspelling is found without reading the text before it.
class TokenBuffer : public tree_list_node<TokenBuffer>
{
public:
    static constexpr uint32_t capacity = 494;

    using value_type = TokenId;

    // The hooks through which a tree_list links its nodes.
    struct token_list_ops
    {
        static void attachLeftChild(TokenBuffer* node, TokenBuffer* child) { node->attach(node->left, child); }
        static void attachRightChild(TokenBuffer* node, TokenBuffer* child) { node->attach(node->right, child); }
        static TokenBuffer* disconnectLeftChild(TokenBuffer* node) { return node->disconnect(node->left); }
        static TokenBuffer* disconnectRightChild(TokenBuffer* node) { return node->disconnect(node->right); }
        static void join(TokenBuffer* before, TokenBuffer* after);
    };

    explicit TokenBuffer(const LayoutTracker* tracker);

    uint32_t tokenCount() const { return uint32_t(tokens.size()); }
    std::span<const TokenId> items() const { return tokens; }
    const Token& operator[](uint32_t index) const { return tracker->tokenTable()[tokens[index]]; }
    std::wstring toString() const;

    // The caller sees to it that there is room.
    void insert(uint32_t index, std::span<const TokenId> added);
    void erase(uint32_t first, uint32_t last);

    // The sums over this node and all below it.
    int64_t totalCharacters() const { return characters + childCharacters; }
    int32_t totalNewlines() const { return newlines + childNewlines; }
    int32_t totalMisspellings() const { return misspellings + childMisspellings; }

    // Where its first character stands in the document.
    int64_t calculateCharacterOffset() const;

    // Walks this subtree in text order. The visitor is asked skipSubtree(node) and skipBuffer(node), takes account of
    // what it thus skips, and gets visitBuffer(node) for the rest.
    template <class Visitor>
    void visitBuffers(Visitor& visitor) const
    {
        if (left && !visitor.skipSubtree(*left))
            left->visitBuffers(visitor);
        if (!visitor.skipBuffer(*this))
            visitor.visitBuffer(*this);
        if (right && !visitor.skipSubtree(*right))
            right->visitBuffers(visitor);
    }

    // To be called after the spelling of tokens was checked again.
    void recalculateMisspellings();
    // Called for a node that is about to return to the tree. Its layouts can be kept if none has changed meanwhile.
    void prepareToReturn(bool keepsLayouts);
    // To be called for the first node, after the tracker was given another styler.
    void stylerChanged();

    // Layout: layout/token_buffer_layout.cpp
    // For the root, which is given the offset 0. The test is asked (extents, region) of subtrees and of single nodes,
    // and the nodes for which it holds are laid out again by the next update.
    using LayoutTest = std::function<bool(const LayoutExtents&, SelectionRegion)>;
    void invalidateLayout(unsigned id, const LayoutTest& isAffected, int64_t offset = 0);
    // Lays out the dirty nodes, and those after them that now begin in another state.
    void updateLayout(int64_t offset = 0);
    int32_t countDirtyNodes() const { return layoutDirty + dirtyDescendants; }
    // Before updateLayout, several threads may each lay out the stale nodes from this one up to another. They begin
    // with a guess of what the text before leads to; joinStretches, for the first node, marks where it was wrong.
    void layOutStretch(const TokenBuffer* end);
    void joinStretches();

    // The sums agree with the tokens and with the children, and the styler with the tracker's.
    void check() const;

    const LayoutTracker* const tracker;

    // The sums over its own tokens, and over both subtrees.
    int64_t characters = 0;
    int32_t newlines = 0;
    int32_t misspellings = 0;
    int64_t childCharacters = 0;
    int32_t childNewlines = 0;
    int32_t childMisspellings = 0;

    std::vector<BufferLayout> layouts; // by id
    bool layoutDirty = false;          // one of them may be stale
    int32_t dirtyDescendants = 0;

    // The stylers in effect where the node begins and ends.
    Styler* stylerIn;
    Styler* stylerOut;

private:
    struct Sums;

    Sums sumOf(std::span<const TokenId> ids) const;
    Sums subtreeSums() const;
    void adjustSummary(const Sums& change);
    void addToAncestors(const Sums& change);
    void attach(TokenBuffer*& link, TokenBuffer* child);
    TokenBuffer* disconnect(TokenBuffer*& link);

    void predecessorChanged();
    void calculateSyntax() { stylerOut = stylerIn; }
    void reflowSyntax();

    void startLayoutAt(unsigned id, const WrapState& state);
    void reflowLayout(int64_t offset);
    void calculateLayout(unsigned id, int64_t offset);
    WrapState guessStart(unsigned id, int64_t offset) const;
    LayoutExtents sumOfChildren(unsigned id) const;
    void calculateChildrenExtents();
    void calculateChildrenExtents(unsigned id);

    // With little room to spare, so that a node that was split costs no more memory.
    std::vector<TokenId, NodeAllocator<TokenId>> tokens;
    static_assert(capacity * sizeof(TokenId) == fullNodeBytes);
};
