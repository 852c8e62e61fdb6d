#pragma once

#include "base/string_buffer.h"
#include "zuradev/ui/text/selection/selection_region.h"
#include "zuradev/ui/text/token/bucket_container.h"
#include "zuradev/ui/text/token/token_buffer.h"

#include <optional>

// A text as tokens in a balanced tree, with the questions about its characters and rows. Their answers do not depend
// on how far the text is lexed. Offsets count characters; rows and columns count from 0.
class TokenSequence : public LayoutTracker
{
public:
    struct TokenBufferFactory
    {
        std::unique_ptr<TokenBuffer> operator()() const { return std::make_unique<TokenBuffer>(tracker); }

        const LayoutTracker* tracker;
    };
    using Buffers = BucketContainer<tree_list<TokenBuffer, TokenBuffer::token_list_ops>, TokenBufferFactory>;
    using TokenIterator = Buffers::iterator;

    // Where a character is kept. Like an iterator, it lasts until tokens are edited or lexed.
    struct Location
    {
        Location(TokenIterator token, uint32_t offset) : buffer(token.buffer), index(token.index), offset(offset) {}

        TokenIterator token() const { return { buffer, index }; }
        bool atEnd() const { return token().atEnd(); }
        // The caller stays within the text.
        Location advanced(int64_t distance) const;
        // Given the position of the character, that of its whole token.
        SelectionRegion tokenRegion(int64_t position) const
        {
            return { position - offset, position - offset + token()->length() };
        }

        TokenBuffer* buffer;
        uint32_t index;  // of the token in the buffer
        uint32_t offset; // of the character in the token
    };

    class iterator;

    int64_t size() const { return buffers.root()->totalCharacters(); }
    int64_t clamped(int64_t position) const { return std::clamp<int64_t>(position, 0, size()); }
    // 0 outside the text.
    wchar_t character(int64_t position) const;
    // The region may be backwards, and is clamped.
    std::wstring substr(SelectionRegion region) const;
    // The same without a copy in four times the room, for texts that leave the program.
    void appendUtf8(SelectionRegion region, string_buffer* out) const;
    std::wstring characters() const { return substr({ 0, size() }); }

    // Clamps the position. One near the last that was found, or edited, takes no search.
    Location find(int64_t position) const;
    iterator iteratorAt(int64_t position) const;
    iterator begin() const;
    iterator end() const;

    uint32_t countNewlines() const { return buffers.root()->totalNewlines(); }
    uint32_t countNewlines(SelectionRegion region) const;
    uint32_t countNewlinesUntil(int64_t position) const;
    // A tab is one column.
    std::pair<int, int> extractRowColumn(int64_t position) const;
    void extractRowColumn(int64_t position, int& row, int& column) const;
    // A column beyond the end of its row lands in the rows below.
    int64_t extractTextPoint(int row, int column) const;

    // Iterates over the tokens, and leads to the nodes.
    const Buffers& tokens() const { return buffers; }
    void dumpTokens(std::vector<const Token*>& out) const;
    void dumpTokenStrings(std::vector<zevur::usubstring>& out) const;

    // Finds a position, and tells the summary in text order of all that lies before it: passSubtree(node),
    // passBuffer(node), then foundBuffer(node) and passToken(token). A position outside the text gives the end.
    template <class Summary>
    Location summarise(int64_t position, Summary& summary) const;

protected:
    TokenSequence() = default;

    // The old tokens, which begin at that position, are released; the new ones have been acquired.
    void replaceTokens(int64_t position, TokenIterator from, TokenIterator to, std::span<const TokenId> ids);
    void resetTokens(std::shared_ptr<TokenTable> table, std::span<const TokenId> ids);
    // Between tokens. Some others stay.
    std::vector<std::unique_ptr<TokenBuffer>> extractNodes(SelectionRegion region);
    void insertNodes(int64_t position, std::vector<std::unique_ptr<TokenBuffer>> nodes);

    // The tree, its sums and the table's counts.
    void check() const;

    Buffers buffers{ { this } };

private:
    struct Found
    {
        int64_t position;
        Location location;
    };

    int64_t rowStart(uint32_t row) const;

    mutable std::optional<Found> findCache;
};

// Walks the characters in both directions.
class TokenSequence::iterator
{
public:
    using iterator_category = std::bidirectional_iterator_tag;
    using difference_type = std::ptrdiff_t;
    using value_type = wchar_t;
    using pointer = const wchar_t*;
    using reference = const wchar_t&;

    iterator() = default;
    iterator(int64_t position, Location location) : position_(position), location_(location) {}

    int64_t position() const { return position_; }
    Location location() const { return location_; }
    reference operator*() const { return location_.token()->text().data()[location_.offset]; }
    bool operator==(const iterator& other) const { return position_ == other.position_; }

    iterator& operator++() { return *this = { position_ + 1, location_.advanced(1) }; }
    iterator& operator--() { return *this = { position_ - 1, location_.advanced(-1) }; }
    iterator operator++(int) { return std::exchange(*this, ++iterator(*this)); }
    iterator operator--(int) { return std::exchange(*this, --iterator(*this)); }

private:
    int64_t position_ = 0;
    Location location_{ {}, 0 };
};

inline TokenSequence::Location TokenSequence::Location::advanced(int64_t distance) const
{
    TokenIterator at = token();
    int64_t within = offset + distance;
    while (within < 0)
        within += (--at)->length();
    for (; within > 0 && within >= at->length(); ++at)
        within -= at->length();
    return { at, uint32_t(within) };
}

template <class Summary>
TokenSequence::Location TokenSequence::summarise(int64_t position, Summary& summary) const
{
    for (TokenBuffer* node = position < 0 ? nullptr : buffers.root(); node;)
    {
        if (node->left && position < node->left->totalCharacters())
        {
            node = node->left;
            continue;
        }
        if (node->left)
        {
            summary.passSubtree(*node->left);
            position -= node->left->totalCharacters();
        }
        if (position < node->characters)
        {
            summary.foundBuffer(*node);
            uint32_t index = 0;
            for (; position >= (*node)[index].length(); ++index)
            {
                summary.passToken((*node)[index]);
                position -= (*node)[index].length();
            }
            return { { node, index }, uint32_t(position) };
        }
        summary.passBuffer(*node);
        position -= node->characters;
        node = node->right;
    }
    return { buffers.end(), 0 };
}
