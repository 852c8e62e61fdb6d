#pragma once

#include "base/callback_list.h"
#include "zuradev/core/singleton.h"
#include "zuradev/ui/text/spelling/spell_checker.h"

#include <map>

class settings;
class SpellingListener;

// Owns a checker for each dictionary in use, and the ignored words that they share. For the main thread.
class DictionaryManager : public Singleton<DictionaryManager>
{
public:
    // Loads the dictionary at the first request for exactly this path.
    SP<SpellChecker> findSpellChecker(const std::wstring& dictionaryPath);

    // Makes the word correct in every dictionary, and tells the listeners.
    void ignoreWord(zevur::usubstring word);

    // The ignored words persist in the setting "ignored_words", which is the user's to edit: loading adds its words to
    // those here, and saving adds to it what ignoreWord has been given. Neither call tells anybody.
    void loadOptions(SP<settings> options);
    void saveOptions(SP<settings> options) const;
    bool optionsChanged() const { return !addedWords.empty(); }

    void addChangeListener(SpellingListener* listener) { listeners.add(listener, listener); }
    void removeChangeListener(SpellingListener* listener) { listeners.remove(listener); }

private:
    std::map<std::wstring, SP<SpellChecker>> checkers;
    SP<IgnoredWords> ignoredWords = make_sp<IgnoredWords>();
    std::vector<std::string> addedWords; // by ignoreWord
    tagged_list<SpellingListener*> listeners;
};
