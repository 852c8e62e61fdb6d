#pragma once

#include "zuradev/ui/text/token/token.h"
#include "zuradev/ui/text/token/token_arena.h"

#include <functional>
#include <unordered_map>
#include <unordered_set>

// Holds each distinct token of a document once, and counts the places where it stands.
class TokenTable
{
public:
    using Visitor = std::function<void(Token&)>;

    // The visitor is shown every token that is made.
    explicit TokenTable(Visitor prepare = {});

    // Counts one more use of the token, which is made when it is new.
    TokenId acquire(zevur::usubstring text, const TokenKind& kind);
    void acquire(TokenId id)
    {
        if (Token& token = at(id); token.uses < Token::maxUses)
            ++token.uses;
    }
    // A token that is no longer used stays, and may be acquired again, until it is collected.
    void release(TokenId id);

    const Token& operator[](TokenId id) const { return at(id); }
    void forEach(const Visitor& visit);
    // Visits only the tokens in use.
    void forEachId(const std::function<void(TokenId)>& visit) const;
    size_t idLimit() const { return tokenArena.idLimit(); }

    // Frees unused tokens, at most so many, in a time that depends on that number alone.
    void collectGarbage(size_t most);

    size_t size() const { return count; }
    size_t allocatedBytes() const { return tokenArena.allocatedBytes() + tokenSet.size() * sizeof(TokenId); }

    // Asserts that the counts agree with how often each token occurs in the text, and that every token can be found.
    // Unless areAll, there may be more uses.
    void check(std::unordered_map<TokenId, uint32_t> occurrences, bool areAll) const;

private:
    struct TokenHash
    {
        size_t operator()(const TokenKind& kind) const;
        size_t operator()(zevur::usubstring text, const TokenKind& kind) const;
    };

    Token& at(TokenId id) const { return *static_cast<Token*>(tokenArena.address(id)); }
    size_t slotFor(zevur::usubstring text, const TokenKind& kind) const;
    TokenId add(zevur::usubstring text, const TokenKind& kind);
    void vacate(size_t slot);
    void growSet();
    void place(TokenId id);

    Visitor prepare;
    TokenArena tokenArena;
    std::unordered_set<TokenKind, TokenHash> kinds;
    HugeVector<TokenId> tokenSet; // a hash table with linear probing, at most half full
    size_t count = 0;
    std::vector<TokenId> released; // those that lost their last use, and have not been looked at since
};
