#pragma once

#include "zuradev/core/usubstring.h"
#include "zuradev/ui/text/spelling/ignored_words.h"

#include <memory>

// The part of a token that is checked and marked: without the blanks and signs at its ends. Empty if nothing else is
// there.
zevur::usubstring wordIn(zevur::usubstring token);
// That part in UTF-8, as dictionaries and the ignored words spell it.
std::string trimmedWord(zevur::usubstring token);

// Judges words by one Hunspell dictionary. Any thread may ask, as reading threads check the tokens that they make.
class SpellChecker : public ref_counted
{
public:
    SpellChecker(const std::wstring& dictionaryPath, SP<IgnoredWords> ignoredWords);
    ~SpellChecker() override;

    // Takes a path of the file manager, such as "Packages/Language - English/en_US.dic", with the ".aff" beside it.
    // When one of the two cannot be read, the user is told and every word is correct.
    void load(const std::wstring& dictionaryPath);

    // Numbers, ignored words and what looks like an identifier (aB, AB, a_b) are always correct. Where signs join
    // words, as in "and/or", each must be.
    bool isCorrect(zevur::usubstring token) const { return firstMistake(token).empty(); }
    // Whether a token that was wrong has become correct by an ignored word. Much quicker, since it hardly ever asks the
    // dictionary.
    bool isIgnored(zevur::usubstring token) const;

    // Appends what the dictionary suggests in place of wordIn(token), the best first.
    void getSuggestions(zevur::usubstring token, std::vector<std::wstring>& out) const;

private:
    struct Dictionary;

    zevur::usubstring firstMistake(zevur::usubstring token) const;
    bool accepts(zevur::usubstring word) const;

    SP<IgnoredWords> ignoredWords;
    mutable mutex lock; // Hunspell and iconv change their state with every question
    std::unique_ptr<Dictionary> dictionary;
};
