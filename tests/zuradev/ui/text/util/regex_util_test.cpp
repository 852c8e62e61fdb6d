#include "zuradev/ui/text/util/regex_util.h"

#include <gtest/gtest.h>

TEST(RegexUtil, EscapedTextMatchesItself)
{
    EXPECT_EQ(escapeRegex(L"a-b,=:!/ é\u012E<"), L"a\\-b\\,\\=\\:\\!/ é\u012E<"); // U+012E ends in the byte of "."

    std::wstring everything;
    for (wchar_t c = 0; c < 300; ++c)
        everything += c;
    EXPECT_TRUE(boost::regex_match(everything, buildRegex(escapeRegex(everything), L"")));
    EXPECT_EQ(escapeRegex(everything).size(), everything.size() + 19);
}

TEST(RegexUtil, FindsBackReferences)
{
    struct
    {
        const wchar_t* pattern;
        std::vector<std::wstring> expected;
    } cases[] = {
        { LR"(a\1b\0)", { LR"(\1)", LR"(\0)" } },
        { LR"(\12\3)", { LR"(\12)", LR"(\3)" } },
        { LR"(\\1\w2)", {} },
        { LR"(\\\1)", { LR"(\1)" } },
        { LR"(1\)", {} },
    };
    for (auto& c : cases)
    {
        std::vector<zevur::usubstring> found;
        findBackReferences(c.pattern, found);
        EXPECT_TRUE(std::ranges::equal(found, c.expected)) << testing::PrintToString(c.pattern);
        EXPECT_EQ(hasBackReferences(c.pattern), !c.expected.empty());
    }
}

TEST(RegexUtil, ListsOfTransformsRewriteAText)
{
    struct
    {
        const wchar_t* list;
        const wchar_t* text;
        const wchar_t* expected;
    } cases[] = {
        { L"/a/x/", L"Aaa", L"Axa" },
        { L"/a/x/gi", L"Aaa", L"xxx" },
        { L"/^/>/g", L"a\nb", L">a\nb" },
        { L"/^/>/mg", L"a\nb", L">a\n>b" },
        { L"s/a/x/i; s/b/y/", L"ABb", L"xBy" },
        { L"# not /a/z/\n  /a/b/ # nor /b/z/ig\n/b/c/\n", L"ab", L"cb" },
        { LR"(/a\/(#;)/\/$1\\/)", L"a/#;", LR"(/#;\)" },
        { L"/a/x/\n/b/y", L"ab", L"xb" }, // unfinished
        { L"/a/x\\", L"a", L"a" },
    };
    std::vector<RegexData> transforms;
    for (auto& c : cases)
    {
        parseRegexes(c.list, transforms);
        std::wstring text = c.text;
        for (const RegexData& t : transforms)
            text = boost::regex_replace(text, t.regex, t.format, t.flags);
        EXPECT_EQ(text, c.expected) << testing::PrintToString(c.list);
    }
    EXPECT_THROW(parseRegexes(L"/(/x/", transforms), boost::regex_error);
}

TEST(RegexUtil, RewritesConditionalsForBoost)
{
    const std::wstring format = rewriteFormatString(L":(?1:yes:no)");
    EXPECT_EQ(format, L":(?1yes:no)");
    EXPECT_EQ(boost::regex_replace(std::wstring(L"ab"), buildRegex(L"(a)|b", L""), format.substr(1), matchFlags(L"g")),
              L"yesno");
}
