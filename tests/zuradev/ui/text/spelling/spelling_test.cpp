#include "base/process_locale.h"
#include "tests/support/log_capture.h"
#include "tests/support/package_fixture.h"
#include "zuradev/ui/text/spelling/dictionary_manager.h"
#include "zuradev/ui/text/spelling/spelling_listener.h"

#include <gmock/gmock.h>
#include <thread>

namespace
{

using testing::Contains;
using testing::HasSubstr;
using testing::IsSupersetOf;

const std::wstring english = L"Packages/Language - English/en_US.dic";

class Spelling : public testing::Test
{
protected:
    Spelling()
    {
        init_process_locale();
        DictionaryManager::startup();
    }
    ~Spelling() override { DictionaryManager::shutdown(); }

    static DictionaryManager& manager() { return *DictionaryManager::instance(); }

    SP<SpellChecker> makeDictionary(std::string_view affixes, std::string_view words)
    {
        packages.write("User/own.aff", affixes);
        packages.write("User/own.dic", words);
        return make_sp<SpellChecker>(L"Packages/User/own.dic", make_sp<IgnoredWords>());
    }

    package_fixture packages{ { "Language - English" } };
};

struct CountingListener : SpellingListener
{
    void updateWordSpelling() override { ++calls; }

    int calls = 0;
};

} // namespace

TEST_F(Spelling, JudgesEnglish)
{
    SP<SpellChecker> checker = manager().findSpellChecker(english);
    EXPECT_EQ(manager().findSpellChecker(english), checker);

    for (auto word :
         { L"", L"house", L"Houses", L"(\"don't\"),\n", L"3.14&|", L"speLing", L"XQZ", L"xq_z", L"xqÉ", L"–", L"½",
           L"№\u00A05", L"\U0001F600", L"\u2764\uFE0F", L"“don’t”", L"hou\u00ADse", L"and/or", L"house—“house”…" })
        EXPECT_TRUE(checker->isCorrect(word)) << zevur::usubstring(word);
    for (auto word :
         { L"speling", L"Speling", L"[speling].", L"123xq", L"_xqz", L"жж", L"“Speling”", L"did’nt", L"house/speling" })
        EXPECT_FALSE(checker->isCorrect(word)) << zevur::usubstring(word);

    std::vector<std::wstring> suggestions = { L"kept" };
    checker->getSuggestions(L"(speling)", suggestions);
    checker->getSuggestions(L"“house/speling—house”", suggestions);
    checker->getSuggestions(L"dosen’t", suggestions);
    checker->getSuggestions(L"dosen't", suggestions);
    EXPECT_EQ(suggestions.front(), L"kept");
    EXPECT_THAT(suggestions, IsSupersetOf({ L"spelling", L"house/spelling—house", L"doesn’t", L"doesn't" }));
}

TEST_F(Spelling, SpeaksTheCharacterSetOfTheDictionary)
{
    struct
    {
        const char *affixes, *words;
        const wchar_t *right, *wrong;
    } cases[] = {
        { "SET ISO8859-1\nTRY \xE9\n", "1\ncaf\xE9\n", L"café", L"cafè" },
        { "SET microsoft-cp1251\nTRY \xEE\n", "1\n\xE4\xEE\xEC\n", L"дом", L"дым" },
        { "SET UTF-8\nTRY ß\n", "1\nfuß\n", L"fuß", L"fu" },
    };
    for (auto& c : cases)
    {
        SCOPED_TRACE(c.affixes);
        SP<SpellChecker> checker = makeDictionary(c.affixes, c.words);
        EXPECT_TRUE(checker->isCorrect(c.right));
        EXPECT_FALSE(checker->isCorrect(c.wrong));
        EXPECT_FALSE(checker->isCorrect(L"日本"));

        std::vector<std::wstring> suggestions;
        checker->getSuggestions(c.wrong, suggestions);
        EXPECT_THAT(suggestions, Contains(c.right));
    }
}

TEST_F(Spelling, WithoutItsFilesADictionaryAcceptsEverything)
{
    packages.write("User/half.dic", "1\nword\n");
    for (auto path : { L"Packages/User/none.dic", L"Packages/User/half.dic", L"elsewhere.dic" })
    {
        log_capture log;
        EXPECT_TRUE(manager().findSpellChecker(path)->isCorrect(L"xqz"));
        std::vector<std::wstring> suggestions;
        manager().findSpellChecker(path)->getSuggestions(L"wrd", suggestions);
        EXPECT_TRUE(suggestions.empty());
        EXPECT_THAT(log.lines(), Contains(HasSubstr("Unable to load dictionary")).Times(1));
    }
}

TEST_F(Spelling, IgnoredWordsHoldAtOnceAndPersist)
{
    SP<SpellChecker> checker = manager().findSpellChecker(english);
    auto options = make_sp<settings>(value_map{ { "ignored_words", value_array{ "qw'op,", "...", 1, "late" } } });
    CountingListener listener;
    std::make_unique<CountingListener>().reset();

    manager().loadOptions(options);
    manager().loadOptions(make_sp<settings>());
    manager().loadOptions(make_sp<settings>(value_map{ { "ignored_words", "xqz" } }));
    EXPECT_TRUE(checker->isCorrect(L"qw’op"));
    EXPECT_FALSE(manager().optionsChanged());

    manager().ignoreWord(L"'éfoo'");
    manager().ignoreWord(L"blarg");
    manager().ignoreWord(L"blarg");
    EXPECT_TRUE(checker->isCorrect(L"éfoo!"));
    EXPECT_TRUE(checker->isCorrect(L"“éfoo”—blarg"));
    EXPECT_FALSE(checker->isCorrect(L"Qw’op"));
    EXPECT_EQ(listener.calls, 3);
    EXPECT_TRUE(manager().optionsChanged());

    // The user has edited the list meanwhile.
    options->values["ignored_words"] = value_array{ "by hand", "blarg" };
    manager().saveOptions(options);
    EXPECT_EQ(options->values["ignored_words"], value(value_array{ "by hand", "blarg", "éfoo" }));
}

TEST_F(Spelling, AReadingThreadMayAskWhileWordsAreIgnored)
{
    SP<SpellChecker> checker = manager().findSpellChecker(english);
    auto ask = [&] { EXPECT_TRUE(checker->isCorrect(L"unkindly") && !checker->isCorrect(L"unkindley")); };
    std::jthread reader([&](std::stop_token stop) {
        while (!stop.stop_requested())
            ask();
    });
    for (int i = 0; i < 1000; ++i)
    {
        manager().ignoreWord(L"word" + std::to_wstring(i));
        ask();
    }
}
