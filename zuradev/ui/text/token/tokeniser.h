#pragma once

#include "base/ref_counted.h"
#include "zuradev/ui/text/token/token_sink.h"

#include <optional>

class NewSyntax;

// Turns a text, given in pieces that may be cut anywhere, into tokens for a sink.
//
// It holds the grammar's mutex for one line at a time, so a thread that reads a large file does not hold up typing.
class Tokeniser
{
public:
    // Begins a text, or begins where a token of that kind does: one that is the first of its line, or lies in a tail.
    Tokeniser(TokenSink& sink, const SP<NewSyntax>& syntax);
    Tokeniser(TokenSink& sink, const SP<NewSyntax>& syntax, const TokenKind& first);

    void tokenise(zevur::usubstring text);

    // Whether the state that it has reached is settled, whatever follows: at the start of a line, and in a tail.
    bool canStop() const { return tailScope || pending.empty(); }
    // Whether lexing on from there would begin as that token does.
    bool leadsTo(const Token& next) const { return next.state() == state && (!tailScope || next.scope() == tailScope); }

    // Ends the text.
    void finish();

private:
    zevur::usubstring passPlainLines(zevur::usubstring text);
    void lexPiece(zevur::usubstring piece);
    void lexLine(zevur::usubstring line);
    void lexTail(zevur::usubstring piece);

    TokenSink& sink;
    NewSyntax& syntax;
    LexerState* state;
    std::optional<NameStack> tailScope; // while it is in a tail

    std::wstring pending; // given, but not enough to be lexed
    oniguruma::wcmatch match;
    std::vector<TokenInfo> infos;
};
