#include "zuradev/ui/text/token/spelling_pass.h"

#include "zuradev/ui/text/spelling/spell_checker.h"
#include "zuradev/ui/text/token/name_filter.h"

namespace
{

// Either takes a few milliseconds.
constexpr int wordsPerSlice = 250;
constexpr int tokensPerSlice = 25'000;

} // namespace

SpellingPass::SpellingPass(TokenTable& table, const SpellChecker& checker, NameFilter& filter,
                           std::function<void()> whenDone)
    : checker(checker), filter(filter), whenDone(std::move(whenDone))
{
    table.forEach([&](Token& token) { due.push_back(&token); });
    judgeSlice();
}

void SpellingPass::apply()
{
    for (Token* token : noLongerMisspelled)
        token->spellingOk = true;
    for (Token* token : misspelled)
        token->spellingOk = checker.isIgnored(token->text()); // which it may have been since
}

void SpellingPass::judgeSlice()
{
    for (int words = 0, tokens = 0; !isDone() && words < wordsPerSlice && tokens < tokensPerSlice; ++tokens)
    {
        Token* token = due.back();
        due.pop_back();
        bool isChecked = filter.match(token->scope());
        words += isChecked;
        if (isChecked && !checker.isCorrect(token->text()))
            misspelled.push_back(token);
        else if (!token->spellingOk)
            noLongerMisspelled.push_back(token);
    }
    if (!isDone())
        nextSlice.trigger();
}

void SpellingPass::resume()
{
    judgeSlice();
    if (isDone())
        std::exchange(whenDone, {})();
}
