#include "zuradev/ui/text/spelling/dictionary_manager.h"

#include "ui/settings/settings.h"
#include "zuradev/core/wide_string.h"
#include "zuradev/ui/text/spelling/spelling_listener.h"

constexpr char ignoredWordsKey[] = "ignored_words";

SP<SpellChecker> DictionaryManager::findSpellChecker(const std::wstring& dictionaryPath)
{
    SP<SpellChecker>& checker = checkers[dictionaryPath];
    if (!checker)
        checker = make_sp<SpellChecker>(dictionaryPath, ignoredWords);
    return checker;
}

void DictionaryManager::ignoreWord(zevur::usubstring word)
{
    addedWords.push_back(trimmedWord(word));
    ignoredWords->add(addedWords.back());
    listeners.for_each([](SpellingListener* listener) { listener->updateWordSpelling(); });
}

void DictionaryManager::loadOptions(SP<settings> options)
{
    const value* words = options->find(ignoredWordsKey);
    if (!words || !words->is_array())
        return;

    for (const value& entry : words->as_vector())
    {
        if (!entry.is_string())
            break;
        if (std::string word = trimmedWord(fromUtf8(entry.as_string())); !word.empty())
            ignoredWords->add(std::move(word));
    }
}

void DictionaryManager::saveOptions(SP<settings> options) const
{
    const value* saved = options->find(ignoredWordsKey);
    value_array words = saved && saved->is_array() ? saved->as_vector() : value_array();
    for (const std::string& word : addedWords)
        if (std::ranges::find(words, value(word)) == words.end())
            words.emplace_back(word);
    options->values[ignoredWordsKey] = std::move(words);
}
