#include "zuradev/ui/text/lexer/lex.h"

#include "zuradev/ui/text/lexer/lexer.h"
#include "zuradev/ui/text/lexer/token_ends.h"

using zevur::usubstring;

namespace
{
constexpr size_t maxOpenCaptures = 32;

// Never negative, which is what a matcher has before its first search.
int nextGeneration()
{
    static std::atomic<uint32_t> counter = 0;
    return int(++counter & INT_MAX);
}

// The lexing of one line.
class LineLexer
{
public:
    LineLexer(LexerState* state, std::vector<TokenInfo>& tokens)
        : lexer(*state->lexer), startState(state), state(state), tokens(tokens)
    {}

    LexerState* run(oniguruma::wcmatch& match, usubstring line)
    {
        const usubstring subject = line.substr(0, std::min(line.size(), maxLexedLineLength));
        emitUntil(line.end(), matchPatterns(match, subject, line.begin()));
        if (subject.size() < line.size())
        {
            lexer.warnOnce("a line is too long, only its beginning is coloured");
            passLineFeed(match);
        }
        return state;
    }

private:
    // Answers the scope of what is left of the line.
    NameStack matchPatterns(oniguruma::wcmatch& match, usubstring subject, const wchar_t* start)
    {
        const int generation = nextGeneration();
        NameStack restScope = state->inner;
        position = start;
        lexer.statesAtPosition.clear();
        for (usubstring found;;)
        {
            const CompiledLexerContext& context = *state->context;
            int index =
                context.matcher.search(match, generation, { position, subject.end() }, subject, found, captures);
            if (index < 0)
                break;

            const wchar_t* before = position;
            LexerState* stateBefore = state;
            emitUntil(found.begin(), state->inner);
            emitMatch(context.matches[index], found.end());
            state = state->after(context.matches[index], captures);

            // What "$" closes where a long line was cut is still in force for the rest of that line.
            if (found.begin() != subject.end())
                restScope = state->inner;
            if (position != before)
                lexer.statesAtPosition.clear();
            else if (returnsWithoutMoving(stateBefore))
                break;
        }
        return restScope;
    }

    // Closes what ends with a line whose end the patterns have not seen. The blank keeps "^" from matching.
    void passLineFeed(oniguruma::wcmatch& match)
    {
        const size_t count = tokens.size();
        const usubstring endOfLine = L" \n";
        matchPatterns(match, endOfLine, endOfLine.begin() + 1);
        tokens.erase(tokens.begin() + ptrdiff_t(count), tokens.end());
    }

    void emitUntil(const wchar_t* end, NameStack scope)
    {
        while (position < end)
        {
            const wchar_t* begin = std::exchange(position, endOfToken(position, end));
            tokens.push_back({ begin, position, scope, startState });
        }
    }

    // Groups inside groups give scopes inside scopes. One that overlaps an earlier group from the left is passed over.
    void emitMatch(const CompiledMatch& pattern, const wchar_t* end)
    {
        struct OpenCapture
        {
            NameStack fragment;
            const wchar_t* end;
        };
        OpenCapture open[maxOpenCaptures + 1];
        OpenCapture* top = open;
        *top = { pattern.scopeFragment, end };

        auto closeUpTo = [&](const wchar_t* limit) {
            for (; top != open && top->end <= limit; --top)
                emitUntil(top->end, state->scopeOf(top->fragment));
            if (position < limit)
                emitUntil(limit, state->scopeOf(top->fragment));
        };

        bool walking = false;
        for (size_t group = 0; group < captures.size(); ++group)
        {
            usubstring range = captures[group];
            bool usable = !range.empty() && range.begin() >= position;
            walking = walking || usable;
            if (walking && range.begin() >= end)
                break;
            if (!usable)
                continue;

            closeUpTo(range.begin());
            if (top == open + maxOpenCaptures)
                continue;
            NameElement name = group < pattern.captureNames.size() ? pattern.captureNames[group] : nullptr;
            top[1] = { lexer.pushElement(top->fragment, name), std::min(range.end(), end) };
            ++top;
        }
        closeUpTo(end);
    }

    // After an empty match: whether the state has been at this position before, and so would come back for ever.
    bool returnsWithoutMoving(const LexerState* stateBefore)
    {
        lexer.statesAtPosition.push_back(stateBefore);
        if (std::ranges::count(lexer.statesAtPosition, state) == 0)
            return false;
        lexer.warnOnce("rules match the empty text for ever, the rest of such a line is not coloured");
        return true;
    }

    Lexer& lexer;
    LexerState* const startState;
    LexerState* state;
    const wchar_t* position = nullptr; // up to which there are tokens
    std::vector<usubstring>& captures = lexer.captures;
    std::vector<TokenInfo>& tokens;
};
} // namespace

LexerState* lex(oniguruma::wcmatch& match, LexerState* state, usubstring line, std::vector<TokenInfo>& tokens)
{
    return LineLexer(state, tokens).run(match, line);
}

LexerState* lex(LexerState* state, usubstring line, std::vector<TokenInfo>& tokens)
{
    oniguruma::wcmatch match;
    return lex(match, state, line, tokens);
}
