#pragma once

#include "zuradev/ui/text/token/token_sink.h"

class RecentTokens;

// A copy of some lexed text, which waits for another thread to look its tokens up.
class TokenBatch final : public TokenSink
{
public:
    void addTokens(std::span<const TokenInfo> infos, bool inTail) override;
    void addWords(zevur::usubstring words, const TokenKind& kind) override;
    size_t size() const { return text.size(); }

    void clear();
    void narrow();

    void passTo(TokenCollector& out) const;
    // Needs narrow to have been called after the last addition.
    void passTo(RecentTokens& out) const;

private:
    struct Run
    {
        TokenKind kind() const { return { scope, state, inTail }; }

        NameStack scope;
        LexerState* state;
        uint32_t length;
        bool inTail;
        bool isWords; // still to be cut
    };

    template <class Visitor>
    void forEachRun(Visitor visit) const;
    std::wstring text;
    std::vector<Run> runs;
    std::vector<char> bytes; // the text as RecentTokens wants it
};
