#include "zuradev/ui/text/token/typing_scope.h"

#include "zuradev/ui/text/token/token_storage.h"
#include "zuradev/ui/text/token/tokeniser.h"

namespace
{

struct ScopeOfCharacter final : TokenSink
{
    explicit ScopeOfCharacter(int64_t index) : index(index) {}

    void addTokens(std::span<const TokenInfo> infos, bool) override
    {
        for (const TokenInfo& info : infos)
            pass(info.text(), info.scope);
    }
    void addWords(zevur::usubstring text, const TokenKind& kind) override { pass(text, kind.scope); }

    void pass(zevur::usubstring text, NameStack passed)
    {
        if (index >= 0)
            scope = passed;
        index -= std::ssize(text);
    }

    int64_t index; // from where the lexing has come to
    NameStack scope = nullptr;
};

// In a text that is not empty.
NameStack scopeIfTyped(TokenStorage& text, wchar_t character, int64_t position)
{
    text.updateLexerState(position);
    // The token there leads back to where its line begins. In the tail of a very long line, lexing can go on from it.
    const int64_t next = std::min(position, text.size() - 1);
    const TokenStorage::Location location = text.find(next);
    TokenStorage::TokenIterator first = location.token();
    int64_t begin = next - location.offset;
    while (!first->inTail() && !first.atBegin() && !std::prev(first)->isNewline())
        begin -= (--first)->length();

    const std::wstring rest = text.substr({ position, position + int64_t(maxLexedLineLength) });
    ScopeOfCharacter found(position - begin);
    Tokeniser(found, text.syntax(), first->lexedAs())
        .tokenise(text.substr({ begin, position }) + character + rest.substr(0, rest.find(L'\n')) + L'\n');
    return found.scope;
}

} // namespace

NameStack typingScope(TokenStorage& text, int64_t caret)
{
    if (caret < text.size() || text.size() == 0)
        return text.nameStack(caret);
    return scopeIfTyped(text, L'\n', text.size());
}

NameStack wordScope(TokenStorage& text, SelectionRegion typed)
{
    if (!typed.empty() || text.size() == 0)
        return text.nameStack(typed.begin());
    return scopeIfTyped(text, L'x', typed.a);
}
