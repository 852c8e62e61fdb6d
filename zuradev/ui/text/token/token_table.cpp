#include "zuradev/ui/text/token/token_table.h"

#include "zuradev/core/wide_string.h"

#include <cassert>
#include <utility>

using zevur::usubstring;

namespace
{

constexpr TokenId noToken = ~TokenId(0);
constexpr size_t initialSetSize = 32;

size_t bytesFor(usubstring text)
{
    return sizeof(Token) + text.size() * sizeof(wchar_t);
}

} // namespace

size_t TokenTable::TokenHash::operator()(const TokenKind& kind) const
{
    return (kind.scope ? kind.scope->id : 0) ^ reinterpret_cast<uintptr_t>(kind.state);
}

size_t TokenTable::TokenHash::operator()(usubstring text, const TokenKind& kind) const
{
    return MurmurHash2(text.data(), int(text.size() * sizeof(wchar_t)), uint32_t((*this)(kind)));
}

TokenTable::TokenTable(Visitor prepare) : prepare(std::move(prepare)), tokenSet(initialSetSize, noToken) {}

TokenId TokenTable::acquire(usubstring text, const TokenKind& kind)
{
    assert(!text.empty() && text.size() <= Token::maxLength);
    size_t slot = slotFor(text, kind);
    TokenId id = tokenSet[slot];
    if (id == noToken)
    {
        id = tokenSet[slot] = add(text, kind);
        if (count * 2 > tokenSet.size())
            growSet();
    }

    acquire(id);
    return id;
}

void TokenTable::release(TokenId id)
{
    if (Token& token = at(id); token.uses < Token::maxUses && --token.uses == 0)
        released.push_back(id);
}

void TokenTable::forEach(const Visitor& visit)
{
    // They lie in no order. Asked for ahead of time, many can be on their way from memory at once.
    constexpr size_t lookahead = 16;
    for (size_t i = 0; i < tokenSet.size(); ++i)
    {
        if (i + lookahead < tokenSet.size() && tokenSet[i + lookahead] != noToken)
            __builtin_prefetch(&at(tokenSet[i + lookahead]));
        if (tokenSet[i] != noToken)
            visit(at(tokenSet[i]));
    }
}

void TokenTable::forEachId(const std::function<void(TokenId)>& visit) const
{
    constexpr size_t prefetchDistance = 16; // the tokens lie all over their arena
    for (size_t slot = 0; slot < tokenSet.size(); ++slot)
    {
        if (const size_t coming = slot + prefetchDistance; coming < tokenSet.size() && tokenSet[coming] != noToken)
            __builtin_prefetch(&at(tokenSet[coming]));
        if (tokenSet[slot] != noToken && at(tokenSet[slot]).uses > 0)
            visit(tokenSet[slot]);
    }
}

void TokenTable::collectGarbage(size_t most)
{
    for (; most > 0 && !released.empty(); --most)
    {
        TokenId id = released.back();
        released.pop_back();
        const Token& token = at(id);
        if (token.uses > 0)
            continue;
        // One that is listed twice is no longer found the second time.
        if (size_t slot = slotFor(token.text(), *token.kind); tokenSet[slot] == id)
        {
            vacate(slot);
            tokenArena.free(id, bytesFor(token.text()));
            --count;
        }
    }
}

void TokenTable::check(std::unordered_map<TokenId, uint32_t> occurrences, [[maybe_unused]] bool areAll) const
{
    [[maybe_unused]] const std::unordered_set<TokenId> listed(released.begin(), released.end());
    for (TokenId id : tokenSet)
    {
        if (id == noToken)
            continue;
        [[maybe_unused]] const Token& token = at(id);
        assert(tokenSet[slotFor(token.text(), *token.kind)] == id);
        assert(token.uses == occurrences[id] || token.uses == Token::maxUses ||
               (!areAll && token.uses > occurrences[id]));
        assert(token.uses > 0 || listed.contains(id));
        occurrences.erase(id);
    }
    assert(occurrences.empty() && count + std::ranges::count(tokenSet, noToken) == tokenSet.size());
}

// The slot that holds the token, or the empty one where it belongs.
size_t TokenTable::slotFor(usubstring text, const TokenKind& kind) const
{
    size_t mask = tokenSet.size() - 1;
    for (size_t slot = TokenHash()(text, kind) & mask;; slot = (slot + 1) & mask)
        if (TokenId id = tokenSet[slot]; id == noToken || (at(id).text() == text && *at(id).kind == kind))
            return slot;
}

TokenId TokenTable::add(usubstring text, const TokenKind& kind)
{
    TokenId id = tokenArena.allocate(bytesFor(text));
    auto* token = new (tokenArena.address(id)) Token(text, &*kinds.insert(kind).first);
    if (prepare)
        prepare(*token);
    ++count;
    return id;
}

// The tokens behind the slot are put in again, since a search for them would stop at the hole.
void TokenTable::vacate(size_t slot)
{
    size_t mask = tokenSet.size() - 1;
    tokenSet[slot] = noToken;
    for (slot = (slot + 1) & mask; tokenSet[slot] != noToken; slot = (slot + 1) & mask)
        place(std::exchange(tokenSet[slot], noToken));
}

void TokenTable::growSet()
{
    for (TokenId id : std::exchange(tokenSet, HugeVector<TokenId>(2 * tokenSet.size(), noToken)))
        if (id != noToken)
            place(id);
}

// For a token that is not in the set.
void TokenTable::place(TokenId id)
{
    size_t mask = tokenSet.size() - 1;
    size_t slot = TokenHash()(at(id).text(), *at(id).kind) & mask;
    while (tokenSet[slot] != noToken)
        slot = (slot + 1) & mask;
    tokenSet[slot] = id;
}
