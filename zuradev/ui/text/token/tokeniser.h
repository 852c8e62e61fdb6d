#pragma once

#include "base/ref_counted.h"
#include "zuradev/ui/text/lexer/lex.h"
#include "zuradev/ui/text/token/token_table.h"

#include <optional>

class NewSyntax;

// Turns a text, given in pieces that may be cut anywhere, into tokens of a table.
//
// It holds the grammar's mutex for one line at a time, so a thread that reads a large file does not hold up typing.
class Tokeniser
{
public:
    // Begins a text, or begins where a token does: one that is the first of its line, or lies in a tail.
    Tokeniser(TokenTable& table, const SP<NewSyntax>& syntax);
    Tokeniser(TokenTable& table, const SP<NewSyntax>& syntax, const Token& first);

    void tokenise(zevur::usubstring text);

    // Whether the state that it has reached is settled, whatever follows: at the start of a line, and in a tail.
    bool canStop() const { return tailScope || pending.empty(); }
    // Whether lexing on from there would begin as that token does.
    bool leadsTo(const Token& next) const { return next.state() == state && (!tailScope || next.scope() == tailScope); }

    // Ends the text, and answers its tokens, each acquired once for every place where it stands.
    std::vector<TokenId> finish();

private:
    void lexPiece(zevur::usubstring piece);
    void lexLine(zevur::usubstring line);
    void lexTail(zevur::usubstring piece);
    void insertTokens(zevur::usubstring run, const TokenKind& kind);

    TokenTable& table;
    NewSyntax& syntax;
    LexerState* state;
    std::optional<NameStack> tailScope; // while it is in a tail

    std::wstring pending; // given, but not enough to be lexed
    oniguruma::wcmatch match;
    std::vector<TokenInfo> infos;
    std::vector<TokenId> ids;
};
