#include "zuradev/ui/text/token/tokeniser.h"

#include "zuradev/ui/text/lexer/token_ends.h"
#include "zuradev/ui/text/syntax/new_syntax.h"

#include <utility>

using zevur::usubstring;

Tokeniser::Tokeniser(TokenSink& sink, const SP<NewSyntax>& syntax)
    : sink(sink), syntax(*syntax), state(realisedLexer(syntax).initialState())
{}

Tokeniser::Tokeniser(TokenSink& sink, const SP<NewSyntax>& syntax, const TokenKind& first)
    : sink(sink), syntax(*syntax), state(first.state)
{
    if (first.inTail)
        tailScope = first.scope;
    infos.reserve(usualTokensInALine);
}

void Tokeniser::tokenise(usubstring text)
{
    while (!(text = passPlainLines(text)).empty())
    {
        size_t room = maxLexedLineLength - pending.size();
        usubstring piece = text.substr(0, std::min(room, text.size()));
        const wchar_t* newline = piece.find(L'\n');
        if (newline)
            piece = { piece.begin(), newline + 1 };
        text = text.substr(piece.size());

        if (!newline && piece.size() < room)
            pending += piece.view();
        else if (pending.empty())
            lexPiece(piece);
        else
            lexPiece(std::exchange(pending, {}).append(piece.view()));
    }
}

void Tokeniser::finish()
{
    // A tail keeps its last token back once.
    while (!pending.empty())
        lexPiece(std::exchange(pending, {}));
}

// Without patterns, whole lines need no lexer unless they have a tail. Answers the rest of the text.
usubstring Tokeniser::passPlainLines(usubstring text)
{
    if (tailScope || !pending.empty() || !state->context->matches.empty())
        return text;
    while (size_t length = text.view().substr(0, maxLexedLineLength).rfind(L'\n') + 1)
    {
        sink.addWords(text.substr(0, length), { state->inner, state });
        text = text.substr(length);
    }
    return text;
}

// The piece is as much of a line as the lexer looks at, or a part of a tail.
void Tokeniser::lexPiece(usubstring piece)
{
    if (tailScope)
        lexTail(piece);
    else
        lexLine(piece);
}

void Tokeniser::lexLine(usubstring line)
{
    // The scope of a tail is the one that the lexer gives to any character beyond its limit.
    std::wstring withTail;
    if (line.size() == maxLexedLineLength && line.back() != '\n')
        line = withTail = line.str() + L'.';

    infos.clear();
    {
        lock_guard guard(syntax.mutex);
        state = lex(match, state, line, infos);
    }
    if (!withTail.empty())
    {
        tailScope = infos.back().scope;
        if (--infos.back().end == infos.back().begin)
            infos.pop_back();
    }
    sink.addTokens(infos, false);
}

void Tokeniser::lexTail(usubstring piece)
{
    bool endsLine = piece.back() == '\n';
    infos.clear();
    for (const wchar_t* begin = piece.begin(); begin != piece.end();)
    {
        usubstring word(begin, endOfToken(begin, piece.end()));
        begin = word.end();
        bool mayGoOn = word.end() == piece.end() && !endsLine;
        if (mayGoOn && word.size() < std::min(piece.size(), Token::maxLength))
            pending = word.view();
        else
            infos.push_back({ word.begin(), word.end(), *tailScope, state });
    }
    sink.addTokens(infos, true);
    if (endsLine)
        tailScope.reset();
}
