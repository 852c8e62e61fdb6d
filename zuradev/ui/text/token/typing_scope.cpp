#include "zuradev/ui/text/token/typing_scope.h"

#include "zuradev/ui/text/token/token_storage.h"
#include "zuradev/ui/text/token/tokeniser.h"

namespace
{

struct LastScope final : TokenSink
{
    void addTokens(std::span<const TokenInfo> infos, bool) override { scope = infos.back().scope; }
    void addWords(zevur::usubstring, const TokenKind& kind) override { scope = kind.scope; }

    NameStack scope = nullptr;
};

} // namespace

NameStack typingScope(TokenStorage& text, int64_t caret)
{
    if (caret < text.size() || text.size() == 0)
        return text.nameStack(caret);

    // The last token leads back to where its line begins. In the tail of a very long line, lexing can go on from it.
    text.updateLexerState(text.size());
    TokenStorage::TokenIterator first = std::prev(text.tokens().end());
    int64_t begin = text.size() - first->length();
    while (!first->inTail() && !first.atBegin() && !std::prev(first)->isNewline())
        begin -= (--first)->length();

    LastScope last;
    Tokeniser(last, text.syntax(), first->lexedAs()).tokenise(text.substr({ begin, text.size() }) + L'\n');
    return last.scope;
}
