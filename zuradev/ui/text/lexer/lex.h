// Cuts a line into tokens and gives each its scopes.
#pragma once

#include "zuradev/ui/text/lexer/lexer_state.h"
#include "zuradev/ui/text/lexer/wregex.h"

#include <vector>

// One token. It is never empty, and a line feed is always a token of its own.
struct TokenInfo
{
    zevur::usubstring text() const { return { begin, end }; }

    const wchar_t* begin;
    const wchar_t* end;
    NameStack scope;
    LexerState* state; // in which its line begins
};

// Patterns see no more of a line than this; the rest takes the scope in force there.
constexpr size_t maxLexedLineLength = 100'000;

// Appends the tokens of one line, given with its line feed, and answers the state in which the next line begins.
// It never throws and always ends, whatever the grammar. The caller holds the mutex of the lexer's NewSyntax.
LexerState* lex(oniguruma::wcmatch& match, LexerState* state, zevur::usubstring line, std::vector<TokenInfo>& tokens);
LexerState* lex(LexerState* state, zevur::usubstring line, std::vector<TokenInfo>& tokens);
