#include "zuradev/ui/text/spelling/spelling_listener.h"

#include "zuradev/ui/text/spelling/dictionary_manager.h"

SpellingListener::SpellingListener()
{
    if (DictionaryManager::alive())
        DictionaryManager::instance()->addChangeListener(this);
}

SpellingListener::~SpellingListener()
{
    if (DictionaryManager::alive())
        DictionaryManager::instance()->removeChangeListener(this);
}
