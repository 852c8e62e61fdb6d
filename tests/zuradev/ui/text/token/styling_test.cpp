#include "tests/support/main_loop.h"
#include "tests/zuradev/ui/text/token/storage_test.h"
#include "zuradev/ui/text/spelling/dictionary_manager.h"
#include "zuradev/ui/text/style/styler.h"
#include "zuradev/ui/text/syntax/new_syntax.h"
#include "zuradev/ui/text/token/spelling_data.h"

using testing::Contains;
using testing::ElementsAre;

namespace
{

class Colours : public StorageTest
{
protected:
    Colours()
    {
        services.write("User/Bold.tmTheme", R"(<plist><dict><key>name</key><string>Bold</string>
            <key>settings</key><array>
              <dict><key>settings</key><dict><key>foreground</key><string>#102030</string></dict></dict>
              <dict><key>scope</key><string>source</string>
                    <key>settings</key><dict><key>fontStyle</key><string>bold</string></dict></dict>
            </array></dict></plist>)");
    }

    const std::wstring scheme = L"Packages/User/Bold.tmTheme";
};

class Misspellings : public StorageTest
{
protected:
    Misspellings()
    {
        DictionaryManager::startup();
        services.write("User/small.aff", "SET UTF-8\nTRY abcdefghijklmnopqrstuvwxyz\n");
        services.write("User/small.dic", "3\ngood\nword\nabbr.\n");
        checker = DictionaryManager::instance()->findSpellChecker(L"Packages/User/small.dic");
        storage.spellChecker(checker);
    }
    ~Misspellings() override { DictionaryManager::shutdown(); }

    void usePlainText() { storage.syntax(NewSyntaxManager::instance()->defaultSyntax()); }

    Texts textsOf(const Regions& regions) const
    {
        Texts texts;
        for (SelectionRegion region : regions)
            texts.push_back(storage.substr(region));
        return texts;
    }
    Texts misspelled() const { return textsOf(storage.findMisspelledWords()); }

    SP<SpellChecker> checker;
};

} // namespace

TEST_F(Colours, ReachEveryNode)
{
    setText(repeated(L"a\n", 1000));
    EXPECT_FALSE(storage.styleForName("source.x ")->bold);
    storage.styler(scheme);
    EXPECT_TRUE(storage.styleForName("source.x ")->bold);
    EXPECT_EQ(storage.tokens().last()->stylerIn, storage.styler().get());

    SP<Styler> before = storage.styler();
    storage.styler(scheme);
    EXPECT_EQ(storage.styler(), before) << "the same scheme is no change";
}

TEST_F(Colours, AreNotMixedUpBetweenGrammars)
{
    setText(L"a");
    storage.styler(scheme);
    TokenStorage plain(L"a");
    plain.styler(storage.styler());
    NameStack code = storage.nameStack(0), withTheSameId = plain.nameStack(0);
    while (withTheSameId->id < code->id)
        withTheSameId = plain.syntax()->lexer->stackTable.lookup(withTheSameId->text().str() + "more ");
    ASSERT_EQ(withTheSameId->id, code->id);

    EXPECT_TRUE(storage.styler()->style(code)->bold);
    EXPECT_FALSE(plain.styler()->style(withTheSameId)->bold);
    storage.syntax(&plain);
    EXPECT_FALSE(storage.styler()->style(withTheSameId)->bold);
}

TEST_F(Misspellings, InCodeAreThoseOfCommentsAndStrings)
{
    setText(L"aaa \"bbb good\" /* ccc */");
    EXPECT_THAT(misspelled(), ElementsAre(L"bbb", L"ccc"));
    usePlainText();
    EXPECT_THAT(misspelled(), ElementsAre(L"aaa", L"bbb", L"ccc"));
}

TEST_F(Misspellings, AreReportedWithoutTheirEdges)
{
    usePlainText();
    setText(L"{aaa}, ébbbé c'c «дом» cafe\u0301 — “Bbb” abbr. ccc.");
    EXPECT_THAT(misspelled(), ElementsAre(L"aaa", L"ébbbé", L"c'c", L"дом", L"cafe\u0301", L"Bbb", L"ccc"));
}

TEST_F(Misspellings, FollowTheCheckerAndTheDictionary)
{
    usePlainText();
    setText(L"aaa " + repeated(L"good word\n", 1000) + L"bbb aaa ");
    EXPECT_EQ(storage.countMisspelledWords(), 3u);
    EXPECT_THAT(misspelled(), ElementsAre(L"aaa", L"bbb", L"aaa"));

    int calls = 0;
    storage.spellingChecked = [&] { ++calls; };
    for (const wchar_t* word : { L"elsewhere", L"aaa" })
    {
        DictionaryManager::instance()->ignoreWord(word);
        storage.updateWordSpelling();
    }
    EXPECT_EQ(calls, 1) << "only what has changed is painted again";
    SelectionSet found;
    storage.findMisspelledWords(found);
    EXPECT_THAT(found, ElementsAre(SelectionRegion(10'004, 10'007)));

    storage.spellChecker(nullptr);
    EXPECT_EQ(storage.countMisspelledWords(), 0u);
    storage.spellChecker(checker);
    EXPECT_EQ(storage.countMisspelledWords(), 1u);
    storage.check();
}

TEST_F(Misspellings, OfManyWordsAreFoundWhileTheUserGoesOn)
{
    usePlainText();
    storage.spellChecker(nullptr);
    std::wstring text;
    for (int number = 1000; number < 4000; ++number)
        text += L"good x" + std::to_wstring(number) + L'\n';
    setText(text);
    int calls = 0;
    storage.spellingChecked = [&] { ++calls; };

    storage.spellChecker(checker);
    EXPECT_EQ(storage.countMisspelledWords(), 0u) << "the call has not waited for them";
    storage.eraseCharacters({ 0, 11 * 1000 });
    storage.insertCharacters(0, L"typed word\n");
    for (int number = 3000; number < 4000; ++number)
        DictionaryManager::instance()->ignoreWord(L"x" + std::to_wstring(number));
    storage.updateWordSpelling();

    ASSERT_TRUE(run_until([&] { return calls == 1; }));
    EXPECT_EQ(storage.countMisspelledWords(), 1001u);
    storage.check();

    storage.spellChecker(nullptr);
    storage.spellChecker(checker);
    storage.retokenise();
    EXPECT_EQ(storage.countMisspelledWords(), 1001u) << "new tokens are checked as they are made";
}

TEST_F(Misspellings, AreNotLookedUpAgainWhenAWordIsIgnored)
{
    usePlainText();
    setText(L"aaa bbb aaa/bbb");
    services.write("User/small.dic", "1\nbbb\n");
    checker->load(L"Packages/User/small.dic");
    DictionaryManager::instance()->ignoreWord(L"aaa");
    storage.updateWordSpelling();
    EXPECT_THAT(misspelled(), ElementsAre(L"bbb"));
}

TEST_F(Misspellings, HaveSuggestions)
{
    setText(L"# good wrod, ");
    Texts suggestions;
    SelectionRegion region;
    EXPECT_FALSE(storage.suggestSpelling(3, suggestions, region));
    EXPECT_FALSE(storage.suggestSpelling(storage.size(), suggestions, region));
    EXPECT_TRUE(storage.suggestSpelling(8, suggestions, region));
    EXPECT_EQ(region, SelectionRegion(7, 11));
    EXPECT_THAT(suggestions, Contains(L"word"));
}

TEST_F(Misspellings, AListOfThemFollowsEdits)
{
    usePlainText();
    setText(L"god  {wrod} aaa=");
    SpellingData list;
    list.spellChecker(&storage, checker);
    auto listed = [&] { return textsOf(list.findMisspelledWords(&storage)); };
    EXPECT_THAT(listed(), ElementsAre(L"god", L"wrod", L"aaa"));

    storage.insertCharacters(1, L"o");
    list.charactersInserted(&storage, 1, 1);
    EXPECT_THAT(listed(), ElementsAre(L"wrod", L"aaa"));

    Texts suggestions;
    SelectionRegion region;
    for (int64_t position = 5; position <= 12; ++position)
        EXPECT_EQ(list.suggestSpelling(&storage, position, suggestions, region), position >= 7 && position <= 11);
    EXPECT_EQ(region, SelectionRegion(7, 11));
    EXPECT_THAT(suggestions, Contains(L"word"));

    storage.eraseCharacters({ 3, 12 });
    list.charactersErased(&storage, { 3, 12 });
    EXPECT_THAT(listed(), ElementsAre(L"goo", L"aaa"));

    list.spellChecker(&storage, nullptr);
    EXPECT_EQ(list.countMisspelledWords(&storage), 0u);
}

TEST(NameFilter, RemembersItsAnswersUntilItIsReset)
{
    memory_arena arena(1024);
    StringIdTable table(arena), otherTable(arena);
    NameFilter filter("source comment", "source");
    EXPECT_FALSE(filter.match(table.lookup("source.c keyword ")));
    EXPECT_TRUE(filter.match(table.lookup("source.c comment.line ")));
    EXPECT_TRUE(NameFilter().match(table.lookup("source.c keyword ")));

    NameStack withTheSameId = otherTable.lookup("text.plain ");
    EXPECT_FALSE(filter.match(withTheSameId));
    filter.resetNameCache();
    EXPECT_TRUE(filter.match(withTheSameId));
}
