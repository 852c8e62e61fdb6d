#include "zuradev/core/string_util.h"

#include <gmock/gmock.h>

using testing::ElementsAre;
using zevur::usubstring;

TEST(StringUtil, Replaces)
{
    struct
    {
        std::string text;
        const char *from, *to, *expected;
    } cases[] = {
        { "aaa", "a", "aa", "aaaaaa" }, { "aaa", "aa", "b", "ba" }, { "a-b-c", "-", "", "abc" },
        { "abc", "", "x", "abc" },      { "abc", "x", "y", "abc" },
    };
    for (auto& c : cases)
    {
        zevur::replace(c.text, c.from, c.to);
        EXPECT_EQ(c.text, c.expected);
    }

    std::wstring wide = L"é.é";
    zevur::replace(wide, "é", "ü");
    zevur::replace(wide, L".", wide);
    EXPECT_EQ(wide, L"üü.üü");
}

TEST(StringUtil, MatchesWildcards)
{
    struct
    {
        const wchar_t *pattern, *text;
        bool matches;
    } cases[] = {
        { L"*.tm?", L"x.tmz", true }, { L"a*b", L"ab", true }, { L"a*bc", L"abbcbc", true }, { L"a*b", L"abc", false },
        { L"a?", L"a", false },       { L"a**", L"a", true },  { L"*b", L"*ab", true },      { L"\\*", L"*", false },
        { L"", L"", true },           { L"", L"a", false },    { L"*.PY", L"x.py", false },
    };
    for (auto& c : cases)
        EXPECT_EQ(zevur::wildcardMatch(c.pattern, c.text), c.matches)
            << usubstring(c.pattern) << " " << usubstring(c.text);
    EXPECT_TRUE(zevur::wildcardMatchIgnoreCase(L"*.Py", L"x.pY"));
    // It would never end if every "*" were tried again.
    EXPECT_FALSE(zevur::wildcardMatch(L"*a*a*a*a*a*a*a*a*a*a*a*a*b", std::wstring(5000, L'a')));
}

TEST(StringUtil, Escapes)
{
    const std::wstring text = L"a\t\n\"\\n\r";
    EXPECT_EQ(zevur::escape(text), L"a\\t\\n\\\"\\\\n\r");
    EXPECT_EQ(zevur::unescape(zevur::escape(text)), text);
    EXPECT_EQ(zevur::unescape(L"\\r\\"), L"r\\");
    EXPECT_EQ(zevur::urlEncode(L"a b/é$-_.!*'(),Z9~+"), "a%20b%2F%C3%A9$-_.!*'(),Z9%7E%2B");
}

TEST(StringUtil, Splits)
{
    std::vector<usubstring> parts = { L"kept" };
    zevur::split(L",a,;b;", L",;", parts);
    EXPECT_THAT(parts, ElementsAre(L"kept", L"a", L"b"));

    parts.clear();
    zevur::splitNoCollate(L"a,,b,", L",", parts);
    zevur::splitNoCollate(L"", L",", parts);
    EXPECT_THAT(parts, ElementsAre(L"a", L"", L"b", L"", L""));

    std::vector<const_substring> narrow;
    zevur::split(" é  b", " ", narrow);
    EXPECT_THAT(narrow, ElementsAre("é", "b"));

    EXPECT_THAT(zevur::split(L"a=b=c", L'='), testing::Pair(L"a", L"b=c"));
    EXPECT_THAT(zevur::split(L"abc", L'='), testing::Pair(L"", L""));
}

TEST(StringUtil, ParsesCommandLines)
{
    struct
    {
        const wchar_t* text;
        std::vector<std::wstring> words;
    } cases[] = {
        { LR"(a "b c" d\"e)", { L"a", L"b c", L"d\"e" } },
        { L" \t ", {} },
        { LR"(a"b"c)", { L"a", L"b", L"c" } },
        { LR"("" '')", { L"", L"" } },
        { LR"('a"b\'\t' x\ y\n)", { L"a\"b'\t", L"x y\n" } },
        { LR"(a "b c)", { L"a", L"b c" } },
        { LR"(a \)", { L"a", L"" } },
    };
    for (auto& c : cases)
    {
        std::vector<std::wstring> words;
        zevur::parse_strings(c.text, words);
        EXPECT_EQ(words, c.words) << usubstring(c.text);
    }
}
