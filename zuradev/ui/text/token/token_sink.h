#pragma once

#include "zuradev/ui/text/lexer/lex.h"
#include "zuradev/ui/text/token/token_table.h"

#include <span>

// Room for so many spares most edits the steps of growing a list.
constexpr size_t usualTokensInALine = 32;

// Takes a lexed text, stretch by stretch. The characters last only as long as the call.
class TokenSink
{
public:
    // Tokens that follow each other without a gap.
    virtual void addTokens(std::span<const TokenInfo> infos, bool inTail) = 0;
    // Text of one kind, which is still to be cut where endOfToken says.
    virtual void addWords(zevur::usubstring text, const TokenKind& kind) = 0;

protected:
    ~TokenSink() = default;
};

// Lists the tokens by their ids, each acquired once for every place where it stands.
class TokenCollector final : public TokenSink
{
public:
    explicit TokenCollector(TokenTable& table);

    void addTokens(std::span<const TokenInfo> infos, bool inTail) override;
    void addWords(zevur::usubstring text, const TokenKind& kind) override;
    // Cuts it only where it is too long for one token.
    void add(zevur::usubstring run, const TokenKind& kind);

    TokenTable& table;
    std::vector<TokenId> ids;
};
