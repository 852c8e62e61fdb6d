#pragma once

#include "zuradev/core/usubstring.h"
#include "zuradev/ui/text/spelling/ignored_words.h"

#include <memory>

// Whether the character is a control character, a blank or punctuation that may cling to either end of a word.
bool isWordPadding(wchar_t c);
// The word without such characters at its ends, as UTF-8.
std::string trimmedWord(zevur::usubstring word);

// Judges words by one Hunspell dictionary. Any thread may ask, as reading threads check the tokens that they make.
class SpellChecker : public ref_counted
{
public:
    SpellChecker(const std::wstring& dictionaryPath, SP<IgnoredWords> ignoredWords);
    ~SpellChecker() override;

    // Takes a path of the file manager, such as "Packages/Language - English/en_US.dic", with the ".aff" beside it.
    // When one of the two cannot be read, the user is told and every word is correct.
    void load(const std::wstring& dictionaryPath);

    // Numbers, ignored words and what looks like an identifier (aB, AB, a_b) are always correct.
    bool isCorrect(zevur::usubstring word) const;
    // Much quicker, since it does not ask the dictionary.
    bool isIgnored(zevur::usubstring word) const { return ignoredWords->contains(trimmedWord(word)); }

    // Appends the dictionary's suggestions, the best first.
    void getSuggestions(zevur::usubstring word, std::vector<std::wstring>& out) const;

private:
    struct Dictionary;

    SP<IgnoredWords> ignoredWords;
    mutable mutex lock; // Hunspell and iconv change their state with every question
    std::unique_ptr<Dictionary> dictionary;
};
