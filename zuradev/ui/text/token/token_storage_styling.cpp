#include "zuradev/ui/text/spelling/spell_checker.h"
#include "zuradev/ui/text/style/styler_manager.h"
#include "zuradev/ui/text/syntax/new_syntax.h"
#include "zuradev/ui/text/token/spelling_data.h"
#include "zuradev/ui/text/token/spelling_pass.h"
#include "zuradev/ui/text/token/token_storage.h"

#include <ranges>

namespace
{

void appendMisspelledWords(const TokenBuffer& node, int64_t position, std::vector<SelectionRegion>& words)
{
    for (uint32_t i = 0; node.misspellings > 0 && i < node.tokenCount(); ++i)
    {
        const Token& token = node[i];
        if (!token.spellingOk)
            words.push_back(misspelledRegion(token.text(), position));
        position += token.length();
    }
}

std::vector<SelectionRegion> misspelledWordsIn(const TokenBuffer& node, int64_t position)
{
    std::vector<SelectionRegion> words;
    appendMisspelledWords(node, position, words);
    return words;
}

} // namespace

// A styler remembers scopes by their ids, which only fit one grammar, and is not locked: it cannot be shared.
void TokenStorage::styler(const SP<Styler>& model)
{
    if (model->selectorStyler == styler_->selectorStyler)
        return;
    styler_ = make_sp<Styler>(model->selectorStyler);
    buffers.first()->stylerChanged();
}

void TokenStorage::styler(const std::wstring& path)
{
    styler(StylerManager::instance()->load(path));
}

const Style* TokenStorage::styleForName(const std::string& scope)
{
    Lexer& lexer = realisedLexer(syntax_);
    lock_guard guard(syntax_->mutex);
    return styler_->style(lexer.stackTable.lookup(scope));
}

void TokenStorage::spellChecker(SP<SpellChecker> newChecker)
{
    if (newChecker == checker)
        return;
    spellingPass.reset();
    checker = std::move(newChecker);
    if (!checker)
    {
        acceptWords([](zevur::usubstring) { return true; });
        return;
    }

    spellingPass = std::make_unique<SpellingPass>(*tokenTable_, *checker, spellingFilter, [this] {
        finishSpellingPass();
        if (spellingChecked)
            spellingChecked();
    });
    if (spellingPass->isDone())
        finishSpellingPass();
}

void TokenStorage::updateWordSpelling()
{
    if (acceptWords([&](zevur::usubstring word) { return checker->isIgnored(word); }) && spellingChecked)
        spellingChecked();
}

void TokenStorage::findMisspelledWords(SelectionSet& out) const
{
    out.reserve(out.size() + countMisspelledWords());
    for (SelectionRegion word : findMisspelledWords())
        out.unsafeAdd(word);
}

std::vector<SelectionRegion> TokenStorage::findMisspelledWords() const
{
    std::vector<SelectionRegion> words;
    words.reserve(countMisspelledWords());
    int64_t nodeStart = 0;
    for (const TokenBuffer* node = buffers.first(); node; node = node->next)
        appendMisspelledWords(*node, std::exchange(nodeStart, nodeStart + node->characters), words);
    return words;
}

std::optional<SelectionRegion> TokenStorage::nextMisspelledWord(int64_t position) const
{
    const TokenBuffer* node = find(position).buffer;
    for (int64_t start = node->calculateCharacterOffset(); node; node = node->next)
        for (SelectionRegion word : misspelledWordsIn(*node, std::exchange(start, start + node->characters)))
            if (word.begin() > position)
                return word;
    return position >= 0 && countMisspelledWords() > 0 ? nextMisspelledWord(-1) : std::nullopt;
}

std::optional<SelectionRegion> TokenStorage::prevMisspelledWord(int64_t position) const
{
    const TokenBuffer* node = find(position).buffer;
    for (int64_t end = node->calculateCharacterOffset() + node->characters; node; node = node->prev)
        for (SelectionRegion word : misspelledWordsIn(*node, end -= node->characters) | std::views::reverse)
            if (word.end() < position)
                return word;
    return position <= size() && countMisspelledWords() > 0 ? prevMisspelledWord(size() + 1) : std::nullopt;
}

bool TokenStorage::suggestSpelling(int64_t position, std::vector<std::wstring>& out, SelectionRegion& region)
{
    updateLexerState(position);
    Location location = find(position);
    if (location.atEnd() || location.token()->spellingOk)
        return false;
    region = misspelledRegion(location.token()->text(), clamped(position) - location.offset);
    checker->getSuggestions(substr(region), out);
    return true;
}

void TokenStorage::finishSpellingPass()
{
    ++nodeRevision_;
    std::exchange(spellingPass, nullptr)->apply();
    for (TokenBuffer* node = buffers.first(); node; node = node->next)
        node->recalculateMisspellings();
}

// Asks only about the words that are marked. Answers whether it has accepted any.
bool TokenStorage::acceptWords(const std::function<bool(zevur::usubstring)>& isAccepted)
{
    bool changed = false;
    tokenTable_->forEach([&](Token& token) {
        if (!token.spellingOk && isAccepted(token.text()))
            token.spellingOk = changed = true;
    });
    nodeRevision_ += changed;
    for (TokenBuffer* node = buffers.first(); changed && node; node = node->next)
        if (node->misspellings > 0)
            node->recalculateMisspellings();
    return changed;
}
