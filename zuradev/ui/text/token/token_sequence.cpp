#include "zuradev/ui/text/token/token_sequence.h"

#include "base/unicode.h"
#include "zuradev/ui/text/token/flat_text.h"

#include <climits>

namespace
{

// Up to this many characters away, walking from a known place is quicker than a search from the root.
constexpr int64_t walkingDistance = 256;

// From so many characters on, it is quicker to spell out whole nodes.
constexpr size_t longStretch = 4096;

struct NoSummary
{
    void passSubtree(const TokenBuffer&) {}
    void passBuffer(const TokenBuffer&) {}
    void foundBuffer(const TokenBuffer&) {}
    void passToken(const Token&) {}
};

struct NewlineSummary : NoSummary
{
    void passSubtree(const TokenBuffer& node) { newlines += node.totalNewlines(); }
    void passBuffer(const TokenBuffer& node) { newlines += node.newlines; }
    void passToken(const Token& token) { newlines += token.isNewline(); }

    uint32_t newlines = 0;
};

// Passes a number of line feeds, or the whole text when it has fewer.
struct NewlineFinder
{
    bool skipSubtree(const TokenBuffer& node) { return skip(node.totalCharacters(), node.totalNewlines()); }
    bool skipBuffer(const TokenBuffer& node) { return skip(node.characters, node.newlines); }
    void visitBuffer(const TokenBuffer& node)
    {
        for (uint32_t i = 0; newlinesLeft > 0; ++i)
        {
            offset += node[i].length();
            newlinesLeft -= node[i].isNewline();
        }
    }

    bool skip(int64_t characters, uint32_t newlines)
    {
        if (newlines >= newlinesLeft)
            return newlinesLeft == 0;
        offset += characters;
        newlinesLeft -= newlines;
        return true;
    }

    uint32_t newlinesLeft;
    int64_t offset = 0;
};

} // namespace

wchar_t TokenSequence::character(int64_t position) const
{
    return position >= 0 && position < size() ? *iteratorAt(position) : 0;
}

std::wstring TokenSequence::substr(SelectionRegion region) const
{
    int64_t from = clamped(region.begin());
    size_t length = clamped(region.end()) - from;
    std::wstring text;
    text.reserve(length);
    if (length >= longStretch)
    {
        FlatText flat(*this);
        while (text.size() < length)
            text += flat.stretchFrom(from + std::ssize(text)).view().substr(0, length - text.size());
        return text;
    }

    Location start = find(from);
    for (TokenIterator token = start.token(); text.size() < length; ++token)
        text += token->text().view().substr(text.empty() ? start.offset : 0, length - text.size());
    return text;
}

void TokenSequence::appendUtf8(SelectionRegion region, string_buffer* out) const
{
    int64_t position = clamped(region.begin());
    const int64_t end = clamped(region.end());
    out->reserve(out->size() + size_t(end - position));
    for (FlatText flat(*this); position < end;)
    {
        const zevur::usubstring stretch = flat.stretchFrom(position);
        const size_t length = std::min(stretch.size(), size_t(end - position));
        append_wstring_to_utf8_replacing(stretch.data(), length, out);
        position += int64_t(length);
    }
}

TokenSequence::Location TokenSequence::find(int64_t position) const
{
    position = clamped(position);
    if (findCache && std::abs(position - findCache->position) <= walkingDistance)
        findCache = { position, findCache->location.advanced(position - findCache->position) };
    else
    {
        NoSummary nothing;
        findCache = { position, summarise(position, nothing) };
    }
    return findCache->location;
}

TokenSequence::iterator TokenSequence::iteratorAt(int64_t position) const
{
    return { clamped(position), find(position) };
}

TokenSequence::iterator TokenSequence::begin() const
{
    return { 0, { buffers.begin(), 0 } };
}

TokenSequence::iterator TokenSequence::end() const
{
    return { size(), { buffers.end(), 0 } };
}

uint32_t TokenSequence::countNewlines(SelectionRegion region) const
{
    return countNewlinesUntil(region.end()) - countNewlinesUntil(region.begin());
}

uint32_t TokenSequence::countNewlinesUntil(int64_t position) const
{
    NewlineSummary summary;
    summarise(position, summary);
    return summary.newlines;
}

std::pair<int, int> TokenSequence::extractRowColumn(int64_t position) const
{
    position = clamped(position);
    uint32_t row = countNewlinesUntil(position);
    return { int(row), int(std::min<int64_t>(position - rowStart(row), INT_MAX)) };
}

void TokenSequence::extractRowColumn(int64_t position, int& row, int& column) const
{
    std::tie(row, column) = extractRowColumn(position);
}

int64_t TokenSequence::extractTextPoint(int row, int column) const
{
    return std::min(rowStart(std::max(row, 0)) + std::max(column, 0), size());
}

void TokenSequence::dumpTokens(std::vector<const Token*>& out) const
{
    for (const Token& token : buffers)
        out.push_back(&token);
}

void TokenSequence::dumpTokenStrings(std::vector<zevur::usubstring>& out) const
{
    for (const Token& token : buffers)
        out.push_back(token.text());
}

void TokenSequence::replaceTokens(int64_t position, TokenIterator from, TokenIterator to, std::span<const TokenId> ids)
{
    for (TokenIterator old = from; old != to; ++old)
        tokenTable_->release(old.buffer->items()[old.index]);
    findCache = { position, { buffers.replace(from, to, ids), 0 } };
}

void TokenSequence::resetTokens(std::shared_ptr<TokenTable> table, std::span<const TokenId> ids)
{
    findCache.reset();
    buffers.clear();
    tokenTable_ = std::move(table);
    buffers.insert(buffers.end(), ids);
}

std::vector<std::unique_ptr<TokenBuffer>> TokenSequence::extractNodes(SelectionRegion region)
{
    const TokenIterator from = find(region.a).token(), to = find(region.b).token();
    findCache.reset();
    return buffers.extract(from, to);
}

void TokenSequence::insertNodes(int64_t position, std::vector<std::unique_ptr<TokenBuffer>> nodes)
{
    const TokenIterator at = find(position).token();
    findCache.reset();
    buffers.insertRun(at, std::move(nodes));
}

void TokenSequence::check() const
{
    buffers.check();

    std::unordered_map<TokenId, uint32_t> occurrences;
    for (const TokenBuffer* node = buffers.first(); node; node = node->next)
        for (TokenId id : node->items())
            ++occurrences[id];
    tokenTable_->check(std::move(occurrences), tokenTable_.use_count() == 1);
}

// The end of the text for a row that it does not have.
int64_t TokenSequence::rowStart(uint32_t row) const
{
    NewlineFinder finder{ row };
    buffers.root()->visitBuffers(finder);
    return finder.offset;
}
