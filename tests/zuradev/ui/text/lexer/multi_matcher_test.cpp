#include "zuradev/ui/text/lexer/multi_matcher.h"

#include "tests/support/log_capture.h"
#include "zuradev/core/wide_string.h"

#include <gmock/gmock.h>

using namespace oniguruma;
using testing::ElementsAre;
using testing::EndsWith;
using testing::StartsWith;
using testing::ThrowsMessage;
using zevur::usubstring;

namespace
{
// "index:match,group,group", or "none".
std::string search(const MultiMatcher& matcher, usubstring subject, size_t start = 0, int generation = 0)
{
    wcmatch match;
    usubstring found;
    std::vector<usubstring> captures;
    int index = matcher.search(match, generation, subject.substr(start), subject, found, captures);
    if (index < 0)
        return "none";
    std::string result = std::to_string(index) + ":" + toUtf8(found);
    for (usubstring group : captures)
        result += "," + toUtf8(group);
    return result;
}
} // namespace

TEST(Regex, ReportsGroupsAndErrors)
{
    wregex regex(L"(x)?(?<name>b+)", 0);
    usubstring text = L"abbc";
    wcmatch match;
    ASSERT_TRUE(regex_search(text.begin(), text.end(), text.begin(), text.end(), match, regex));
    EXPECT_EQ(regex.mark_count(), 3);
    EXPECT_FALSE(match.matched(1));
    EXPECT_EQ(match.str(2), L"bb");

    EXPECT_EQ(wregex().mark_count(), 1);
    EXPECT_THAT([&] { regex_search(text.begin(), text.end(), text.begin(), text.end(), match, wregex()); },
                ThrowsMessage<regex_error>("no regex"));
    EXPECT_THAT([] { wregex(L"(é", 0); }, ThrowsMessage<regex_error>(EndsWith(" in regex (é")));
    EXPECT_THAT([] { wregex(std::wstring(300, '('), 0); },
                ThrowsMessage<regex_error>(testing::Truly([](std::string message) { return message.size() == 255; })));
}

TEST(MultiMatcher, FindsTheLeftmostMatchThenTheEarliestPattern)
{
    struct
    {
        std::vector<RegexDefinition> definitions;
        const wchar_t* subject;
        size_t start;
        const char* expected;
    } cases[] = {
        { { { L"c", 0 }, { L"b", 0 }, { L"bc", 0 } }, L"abc", 0, "1:b" },
        { { { L"x", 0 } }, L"abc", 0, "none" },
        { { { L"b*", 0 } }, L"abb", 0, "0:" },
        { { { L"b*", ignore_empty_matches } }, L"abb", 0, "0:bb" },
        { { { L"(x)?(b)", 0 } }, L"ab", 0, "0:b,,b" },
        { { { L"^b", 0 }, { L"(?<=a)b", 0 } }, L"ab", 1, "1:b" },
        { { { L"(?<=^a)b", 0 } }, L"ab", 1, "none" }, // no line starts before the search
        { { { L"$", 0 } }, L"a", 1, "0:" },
        { { { L"\\w+", 0 } }, L"– größe", 0, "0:größe" },
        { { { L"(?i)strasse", 0 } }, L"Straße", 0, "0:Straße" },
        // Escapes of bytes stand for characters.
        { { { L"\\x7F\\033[\\0-\\7\\x41]+\\101", 0 } }, L"\x7F\033\3AA", 0, "0:\x7F\033\3AA" },
        { { { L"\\\\x41(b)\\1", 0 } }, L"\\x41bb", 0, "0:\\x41bb,b" },
        { { { L"(?x) (b) # a lone [ opens no class here\n \\1", 0 } }, L"abb", 0, "0:bb,b" },
        { { { L"a\\x{,1}b", 0 } }, L"ab", 0, "0:ab" }, // these braces hold a count, not a code
        // A negated class inside another, of something that holds U+0000.
        { { { L"[a[^\\x{00}-\\x{7F}]]+", 0 } }, L"_aé😀_", 0, "0:aé😀" },
        { { { L"[^a[^\\x00-\\x7F]]+", 0 } }, L"aé_b", 0, "0:_b" },
        { { { L"[-[^\\W]]+", 0 } }, L"+a-é!", 0, "0:a-é" },
        { { { L"[\\w&&[^]\\0-a-]]+", 0 } }, L"_abc]", 0, "0:bc" },
        { { { L"[a[^b[^\\0-c]]]+", 0 } }, L"db_acd", 0, "0:_ac" },
    };
    for (auto& c : cases)
    {
        SCOPED_TRACE(toUtf8(c.definitions.back().first));
        EXPECT_EQ(search(MultiMatcher(c.definitions), c.subject, c.start), c.expected);

        c.definitions.emplace_back(L"(z)\\1", 0); // only the library runs this one, so each is searched on its own
        EXPECT_EQ(search(MultiMatcher(c.definitions), c.subject, c.start), c.expected);
    }
}

TEST(DirectSearch, StopsWhenItsEffortIsSpent)
{
    const std::wstring text(20'000, 'a');
    for (const wchar_t* pattern : { L"(?:\\w+\\s?)*;", L"(?:a|(?=\\w+)b|\\w+;)*;" })
    {
        GrammarRegex regex({ pattern, 0 });
        ASSERT_TRUE(regex.direct);
        int64_t effort = 100'000;
        DirectSearch direct(text, text, effort);
        usubstring found;
        std::vector<usubstring> captures;
        direct.find(*regex.direct, found, captures);
        EXPECT_TRUE(direct.gaveUp());
        EXPECT_GT(effort, -2 * std::ssize(text)) << "it has read the text again and again";
    }
}

TEST(MultiMatcher, CountsPastSixtyFourPatterns)
{
    std::vector<std::wstring> patterns;
    for (int i = 0; i < 150; ++i)
        patterns.push_back(std::to_wstring(i) + L";");
    std::vector<RegexDefinition> definitions;
    for (const std::wstring& pattern : patterns)
        definitions.emplace_back(pattern, 0);
    EXPECT_EQ(search(MultiMatcher(definitions), L"a 130;"), "130:130;");
}

TEST(MultiMatcher, KeepsResultsForAGeneration)
{
    MultiMatcher matcher({ { L"\\Gb", 0 }, { L"c", 0 } });
    usubstring line = L"abcc";
    EXPECT_EQ(search(matcher, line, 0, 7), "1:c");
    EXPECT_EQ(search(matcher, line, 1, 7), "1:c");  // what has failed is not tried again
    EXPECT_EQ(search(matcher, line, 4, 7), "none"); // what has been passed is
    EXPECT_EQ(search(matcher, line, 1, 8), "0:b");

    EXPECT_EQ(search(matcher, line, 0), "1:c");
    EXPECT_EQ(search(matcher, line, 1), "0:b");
}

TEST(MultiMatcher, ARangeThatEndsEarlyHasNoLineEnd)
{
    usubstring subject = L"aab", found;
    std::vector<usubstring> captures;
    EXPECT_EQ(MultiMatcher({ { L"b$", 0 } }).search(subject.substr(0, 1), subject, found, captures), -1);
    EXPECT_EQ(MultiMatcher({ { L"b$", 0 } }).search(subject, found, captures), 0);
}

TEST(MultiMatcher, SharesEqualDefinitions)
{
    RegexCache cache;
    MultiMatcher({ { L"a", 0 }, { L"a", 0 }, { L"a", 1 } }, cache);
    EXPECT_THROW(MultiMatcher({ { L"b", 0 }, { L"(", 0 } }, cache), regex_error);
    EXPECT_EQ(search(MultiMatcher({ { L"a", 1 }, { L"b", 0 } }, cache), L"b"), "1:b");
    EXPECT_EQ(cache.size(), 3u);
}

TEST(MultiMatcher, GivesUpOnARunawayPatternOnlyWhereItRunsAway)
{
    MultiMatcher matcher({ { L"(a|aa)+$", 0 }, { L"!", 0 } });
    std::wstring slow = std::wstring(16, 'a') + L"!";
    std::wstring endless = std::wstring(80, 'a') + L"!";
    log_capture log;

    EXPECT_EQ(search(matcher, slow), "1:!");
    EXPECT_EQ(search(matcher, endless), "none");
    EXPECT_EQ(search(matcher, slow), "1:!");
    EXPECT_EQ(search(matcher, L"aaa"), "0:aaa,a");
    EXPECT_THAT(log.lines(), ElementsAre(StartsWith("error in regex: ")));
}
