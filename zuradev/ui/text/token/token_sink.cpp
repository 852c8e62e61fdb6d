#include "zuradev/ui/text/token/token_sink.h"

#include "zuradev/ui/text/lexer/token_ends.h"

using zevur::usubstring;

TokenCollector::TokenCollector(TokenTable& table) : table(table)
{
    ids.reserve(usualTokensInALine);
}

void TokenCollector::addTokens(std::span<const TokenInfo> infos, bool inTail)
{
    for (const TokenInfo& info : infos)
        add(info.text(), { info.scope, info.state, inTail });
}

void TokenCollector::addWords(usubstring text, const TokenKind& kind)
{
    for (const wchar_t* begin = text.begin(); begin != text.end();)
    {
        usubstring word(begin, endOfToken(begin, text.end()));
        add(word, kind);
        begin = word.end();
    }
}

void TokenCollector::add(usubstring run, const TokenKind& kind)
{
    for (size_t at = 0; at < run.size(); at += Token::maxLength)
        ids.push_back(table.acquire(run.substr(at, std::min(run.size() - at, Token::maxLength)), kind));
}
