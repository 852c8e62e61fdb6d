#include "zuradev/ui/text/token/tokeniser.h"

#include "zuradev/ui/text/syntax/new_syntax.h"

#include <utility>

using zevur::usubstring;

Tokeniser::Tokeniser(TokenTable& table, const SP<NewSyntax>& syntax)
    : table(table), syntax(*syntax), state(realisedLexer(syntax).initialState())
{}

Tokeniser::Tokeniser(TokenTable& table, const SP<NewSyntax>& syntax, const Token& first)
    : table(table), syntax(*syntax), state(first.state())
{
    if (first.inTail())
        tailScope = first.scope();

    // Enough for most lines, which spares an edit the steps of growing.
    constexpr size_t usualTokens = 32;
    infos.reserve(usualTokens);
    ids.reserve(usualTokens);
}

void Tokeniser::tokenise(usubstring text)
{
    while (!text.empty())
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

std::vector<TokenId> Tokeniser::finish()
{
    // A tail keeps its last token back once.
    while (!pending.empty())
        lexPiece(std::exchange(pending, {}));
    return std::move(ids);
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
        --infos.back().end;
    }
    for (const TokenInfo& info : infos)
        insertTokens(info.text(), { info.scope, info.state });
}

void Tokeniser::lexTail(usubstring piece)
{
    bool endsLine = piece.back() == '\n';
    for (const wchar_t* begin = piece.begin(); begin != piece.end();)
    {
        usubstring word(begin, endOfToken(begin, piece.end()));
        begin = word.end();
        bool mayGoOn = word.end() == piece.end() && !endsLine;
        if (mayGoOn && word.size() < std::min(piece.size(), Token::maxLength))
            pending = word.view();
        else
            insertTokens(word, { *tailScope, state, true });
    }
    if (endsLine)
        tailScope.reset();
}

void Tokeniser::insertTokens(usubstring run, const TokenKind& kind)
{
    for (size_t at = 0; at < run.size(); at += Token::maxLength)
        ids.push_back(table.acquire(run.substr(at, std::min(run.size() - at, Token::maxLength)), kind));
}
