#pragma once

// Hears that words which were misspelled may now be correct. It registers itself with the DictionaryManager, if that is
// alive.
class SpellingListener
{
public:
    SpellingListener();
    SpellingListener(const SpellingListener&) = delete;
    SpellingListener& operator=(const SpellingListener&) = delete;
    virtual ~SpellingListener();

    virtual void updateWordSpelling() = 0;
};
