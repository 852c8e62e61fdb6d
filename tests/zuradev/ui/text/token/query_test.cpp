#include "tests/zuradev/ui/text/token/storage_test.h"
#include "zuradev/ui/text/lexer/lex.h"
#include "zuradev/ui/text/token/typing_scope.h"

using namespace std::string_literals;
using testing::ElementsAre;
using testing::IsEmpty;
using testing::Pair;

namespace
{

class Query : public StorageTest
{
protected:
    Texts words(int64_t position, int minLength = 1, const std::wstring& separators = L".,",
                const std::wstring& typed = L"")
    {
        memory_arena arena(1024);
        std::vector<zevur::usubstring> views;
        storage.extractWords(separators, minLength, position, typed, views, &arena);
        Texts texts;
        for (zevur::usubstring view : views)
            texts.push_back(view.str());
        return texts;
    }

    Texts completions(int64_t position, const std::wstring& prefix)
    {
        Texts texts;
        storage.extractCompletions(position, prefix, L",", texts);
        return texts;
    }
};

} // namespace

TEST_F(Query, Characters)
{
    setText(L"one two\n");
    EXPECT_EQ(storage.substr({ 6, 2 }), L"e tw");
    EXPECT_EQ(storage.substr({ -3, 99 }), L"one two\n");
    EXPECT_EQ(storage.substr({ 20, 30 }), L"");
    EXPECT_EQ(storage.character(-1), 0);
    EXPECT_EQ(storage.character(8), 0);
    EXPECT_TRUE(storage.find(99).atEnd());
}

TEST_F(Query, IteratesAcrossNodesInBothDirections)
{
    std::wstring text = repeated(L"ab c.\n", 700);
    setText(text);
    EXPECT_EQ(std::wstring(storage.begin(), storage.end()), text);
    EXPECT_TRUE(std::equal(text.rbegin(), text.rend(), std::reverse_iterator(storage.end())));
    EXPECT_EQ(std::wstring(storage.iteratorAt(4195), storage.end()), L"b c.\n");
}

TEST_F(Query, RowsAndColumns)
{
    setText(L"ab\n\tc\n\nd");
    struct
    {
        int64_t position;
        int row, column;
    } cases[] = { { -1, 0, 0 }, { 2, 0, 2 }, { 3, 1, 0 }, { 4, 1, 1 }, { 6, 2, 0 }, { 8, 3, 1 }, { 99, 3, 1 } };
    for (auto& c : cases)
    {
        EXPECT_EQ(storage.extractRowColumn(c.position), std::pair(c.row, c.column)) << c.position;
        EXPECT_EQ(storage.extractTextPoint(c.row, c.column), storage.clamped(c.position));
    }
    EXPECT_EQ(storage.extractTextPoint(-1, -1), 0);
    EXPECT_EQ(storage.extractTextPoint(0, 4), 4) << "runs on into the next row";
    EXPECT_EQ(storage.extractTextPoint(4, 0), 8);
    EXPECT_EQ(storage.countNewlines(), 3u);
    EXPECT_EQ(storage.countNewlines({ 6, 2 }), 2u);
    EXPECT_EQ(storage.countNewlinesUntil(-1), 0u);
}

TEST_F(Query, ScopesAtTheEnd)
{
    EXPECT_EQ(storage.name(0), "source.x ");
    setText(L"a if");
    EXPECT_EQ(storage.name(4), "source.x keyword ");
    EXPECT_EQ(storage.nameStack(storage.iteratorAt(2)), storage.nameStack(4));
    EXPECT_EQ(storage.scoreSelector(3, "keyword"), 64u);
    EXPECT_EQ(storage.scoreSelector(4, "keyword"), 0u);
    EXPECT_EQ(storage.scoreSelector(4, "source"), 8u);
}

TEST_F(Query, TypingAtTheEndIsLikeTypingBeforeALineFeed)
{
    const std::wstring tail = L"# " + repeated(L"very long ", maxLexedLineLength / 10);
    for (const std::wstring& text :
         { L""s, L"a"s, L"a\n"s, L"{ if"s, L"\"b c\""s, L"# d"s, L"if # d\n"s, L"<<A\nif\n"s, tail, tail + L'\n' })
    {
        setText(text);
        const std::string atTheEnd = scopeText(typingScope(storage, storage.size())).str();
        storage.insertCharacters(storage.size(), L"\n");
        EXPECT_EQ(atTheEnd, storage.name(storage.size() - 1)) << text.substr(0, 20);
    }
    setText(L"a if");
    EXPECT_EQ(scopeText(typingScope(storage, 2)), "source.x keyword ");
}

TEST_F(Query, AWordHasTheScopeOfItsFirstLetterAlsoBeforeThatIsTyped)
{
    for (const std::wstring& text : { L""s, L"a \"b\" # c\n\n{ \"d\" }"s })
        for (int64_t position = 0; position <= std::ssize(text); ++position)
        {
            setText(text);
            const std::string expected = scopeText(wordScope(storage, { position, position })).str();
            storage.insertCharacters(position, L"x");
            EXPECT_EQ(scopeText(wordScope(storage, { position, position + 1 })), expected) << position;
            EXPECT_EQ(storage.name(position), expected) << position;
        }
}

TEST_F(Query, ExtentOfAScope)
{
    EXPECT_EQ(storage.extractScope(0, false), SelectionRegion(0, 0));
    setText(L"a \"b c\" if d");
    struct
    {
        int64_t position;
        bool atPosition;
        SelectionRegion expected;
    } cases[] = {
        { 3, true, { 2, 7 } },   // the quotes lie inside the string's scope
        { 2, true, { 2, 7 } },   // a quote goes with the string
        { 2, false, { 0, 12 } }, // everything lies inside the grammar's scope
        { 9, true, { 8, 10 } },  // alike on both sides
        { 10, false, { 8, 10 } }, { 12, true, { 0, 12 } },
    };
    for (auto& c : cases)
        EXPECT_EQ(storage.extractScope(c.position, c.atPosition), c.expected) << c.position;
}

TEST_F(Query, FindsBySelector)
{
    setText(L"x if a \" \" \"/\" if");
    struct
    {
        const char* selector;
        int64_t position;
        bool forward;
        int64_t limit, expected;
    } cases[] = {
        { "keyword", 2, true, 99, 2 },
        { "keyword", 3, true, INT64_MAX, 15 },
        { "keyword", 3, true, 12, -1 },
        { "keyword", 3, false, 99, 2 },
        { "keyword", 10, false, 9, 2 },
        { "keyword", 10, false, 8, -1 },
        { "keyword", 1, false, 99, -1 },
        { "keyword", 17, false, 99, -1 },
        { "string - punctuation", 0, true, 99, -1 }, // neither the blank nor the slash
        { "string - punctuation", 16, false, 99, 8 },
    };
    for (auto& c : cases)
        EXPECT_EQ(storage.findBySelector(c.position, parse_selector(c.selector).get(), c.forward, c.limit), c.expected)
            << c.selector << " from " << c.position << " within " << c.limit;
}

TEST_F(Query, FindsRunsOfScopes)
{
    setText(L"if\"a b\"\nif if");
    storage.insertCharacters(7, L"{");
    selector_set include, exclude;
    include.add_selector("keyword");
    include.add_selector("string");
    std::vector<std::pair<SelectionRegion, int>> runs;
    auto run = [](int64_t a, int64_t b, int index) { return Pair(SelectionRegion(a, b), index); };

    exclude.add_selector("meta.block");
    storage.findByScopes(include, exclude, runs);
    EXPECT_THAT(runs, ElementsAre(run(0, 2, 0), run(2, 7, 1)));

    runs.clear();
    storage.findByScopes(include, {}, runs);
    EXPECT_THAT(runs, ElementsAre(run(0, 2, 0), run(2, 7, 1), run(9, 11, 0), run(12, 14, 0)));
}

TEST_F(Query, Words)
{
    setText(L"far far -well-known- x,yy near ty ");
    EXPECT_THAT(words(33), ElementsAre(L"near", L"yy", L"x", L"well-known", L"far"));
    EXPECT_THAT(words(-1), ElementsAre(L"far", L"yy", L"x", L"well-known", L"ty", L"near"));
    EXPECT_THAT(words(-1, 4, L"-,"), ElementsAre(L"well", L"near", L"known"));
}

TEST_F(Query, WordsFarAwayInALongTextAreThoseThatWereTyped)
{
    setText(L"Far_away father " + repeated(L"x\n", 300'000) + L"near ");
    EXPECT_THAT(words(0), ElementsAre(L"x", L"father"));
    EXPECT_THAT(words(storage.size()), ElementsAre(L"x"));
    EXPECT_THAT(words(storage.size(), 1, L"", L"fy"), ElementsAre(L"x", L"Far_away"));
}

TEST_F(Query, Completions)
{
    setText(L"format formula, fork for Form formal");
    EXPECT_THAT(completions(24, L"for"), ElementsAre(L"formal", L"fork", L"formula", L"format"));
    EXPECT_THAT(completions(2, L"form"), ElementsAre(L"formula", L"formal")) << "not the one being typed";
    EXPECT_THAT(completions(0, L""), IsEmpty());

    storage.insertCharacters(0, L"format ");
    EXPECT_THAT(completions(-1, L"form"), ElementsAre(L"format", L"formula", L"formal"));
}

TEST_F(Query, WordsNeedNoLexing)
{
    setText(L"a\nword\n");
    storage.insertCharacters(0, L"{");
    EXPECT_THAT(words(0), ElementsAre(L"word"));
    EXPECT_THAT(completions(0, L"w"), ElementsAre(L"word"));
    EXPECT_THAT(storage.lexerDiscontinuities(), ElementsAre(3));
}

TEST_F(Query, Prefix)
{
    setText(L"one.two");
    EXPECT_EQ(storage.extractPrefix(0), L"");
    EXPECT_EQ(storage.extractPrefix(3), L"one");
    EXPECT_EQ(storage.extractPrefix(6), L"tw");
    EXPECT_EQ(storage.extractPrefix(7), L"two");
}
