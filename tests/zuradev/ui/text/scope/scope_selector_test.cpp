#include "zuradev/ui/text/scope/scope_selector.h"

#include "tests/support/random_input.h"

#include <gtest/gtest.h>

namespace
{

uint64_t score(const std::string& selector, const std::string& scope)
{
    return parse_selector(selector.c_str())->match(scope_segments(scope));
}

std::string repeat(const std::string& text, int times)
{
    std::string result;
    while (times-- > 0)
        result += text;
    return result;
}

} // namespace

TEST(ScopeSelector, CutsAScopeIntoSegments)
{
    struct
    {
        std::string scope;
        int max;
        const char* expected;
    } cases[] = {
        { "source.c string ", 8, "source|c||string||" },
        { " a..b  .c.", 8, "a|b||c||" },
        { std::string("a\0b", 3), 8, "a||" },
        { " . ", 8, "" },
        { "a.b", 3, "a|b||" },
        { "a.b", 2, "" }, // the closing entry needs room too
    };
    for (auto& c : cases)
    {
        std::vector<const_substring> segments(c.max);
        segments.resize(segment_name(c.scope, segments.data(), c.max));
        std::string joined;
        for (const_substring segment : segments)
            joined += segment.str() + '|';
        EXPECT_EQ(joined, c.expected) << c.scope;
    }
}

TEST(ScopeSelector, ScoresByDepthAndLength)
{
    const char* const inString = "source.c string.quoted.double ";
    struct
    {
        const char* selector;
        const char* scope;
        uint64_t expected;
    } cases[] = {
        { "source", inString, 8 },
        { "string", inString, 64 },
        { "string.quoted", inString, 128 },
        { "source string", inString, 72 },
        { "string.quoted.double.c", inString, 0 },
        { "string source", inString, 0 },
        { "source.c", "source.cpp ", 0 },
        { "source.cpp", inString, 0 },
        { "  ", inString, 1 },
        { ".", inString, 1 },
        { "meta", "meta.a meta.b ", 8 },
        { "meta.b", "meta.a meta.b ", 128 },
        { "a c", "a b c ", 8 + 512 },
        { "a.b.c.d.e.f.g.h.i", "a.b.c.d.e.f.g.h.i ", 7 * 8 },
        { "source - string", inString, 0 },
        { "source -comment", inString, 8 },
        { "-comment", inString, 1 },
        { "-string", inString, 0 },
        { "tag-name", "tag-name ", 8 },
        { "source & string", inString, 8 },
        { "source && comment", inString, 0 },
        { "source, string", inString, 64 },
        { "comment || source", inString, 8 },
        { "a | b & c", "a ", 8 },
        { "(a | b) & c", "a ", 0 },
        { "a, b - a", "a ", 8 },
        { "a - b - c", "a c ", 0 }, // (a - b) - c
        { "a - (b - c)", "a b c ", 8 },
        { "a) b", "a ", 8 }, // what cannot continue is ignored
    };
    for (auto& c : cases)
    {
        EXPECT_EQ(score(c.selector, c.scope), c.expected) << c.selector;
        EXPECT_EQ(match_selector(c.selector, c.scope), c.expected != 0) << c.selector;
    }
}

TEST(ScopeSelector, TheInnermostNameWinsAtAnyDepth)
{
    EXPECT_EQ(score("a", repeat("x ", 19) + "a "), uint64_t(1) << 60);
    for (int blocks : { 17, 18, 19, 20, 60 })
    {
        const std::string scope = "source " + repeat("meta.block ", blocks) + "string.quoted.double constant ";
        EXPECT_GT(score("constant", scope), score("string.quoted.double", scope)) << blocks;
        EXPECT_GT(score("source constant", scope), score("constant", scope)) << blocks;
        EXPECT_GT(score("source", scope), 0u) << blocks;
    }

    const std::string beyondCapacity = repeat("a ", 129);
    EXPECT_EQ(score("a", beyondCapacity), 0u);
    EXPECT_EQ(score("-a", beyondCapacity), 1u);
}

TEST(ScopeSelector, AFaultyOneSaysWhyAndMatchesNothing)
{
    struct
    {
        std::string selector;
        const char* error;
    } cases[] = {
        { "(a", "Expected close bracket" },
        { "()", "Expected close bracket" },
        { "| a", "Invalid token" },
        { "a, , a", "Invalid token" },
        { repeat("(", 500'000) + "a", "Expected close bracket" },
        { repeat("- ", 500'000) + "a", "Selector too long" },
        { repeat("a,", 500'000) + "a", "Selector too long" },
    };
    for (auto& c : cases)
    {
        const char* error = nullptr;
        EXPECT_EQ(parse_selector(c.selector.c_str(), &error)->match(scope_segments("a ")), 0u);
        EXPECT_STREQ(error, c.error) << c.selector.substr(0, 20);
    }

    const char* error = "left over";
    EXPECT_EQ(parse_selector((repeat("b, ", 1000) + "a").c_str(), &error)->match(scope_segments("a ")), 8u);
    EXPECT_EQ(error, nullptr);
}

TEST(ScopeSelector, SurvivesAnyText)
{
    for (random_input random(0.3); random.has_time();)
    {
        const std::string text = random.damage("source.c (string | comment) && -meta.tag - a, b");
        const char* error = nullptr;
        const auto selector = parse_selector(text.c_str(), &error);
        const uint64_t score = selector->match(scope_segments(random.damage("source.c string.quoted ")));
        ASSERT_TRUE(!error || score == 0) << text;
    }
}

TEST(SelectorSet, RanksByScoreAndThenByIndex)
{
    selector_set set;
    EXPECT_EQ(set.best_match("source "), -1);
    for (const char* selector : { "(faulty", "string", "source", "source", "comment" })
        set.add_selector(selector);

    std::vector<int> matches = { 99 };
    set.all_matches("source.c string ", &matches);
    EXPECT_EQ(matches, (std::vector{ 2, 3, 1 }));
    EXPECT_EQ(set.best_match("source.c string "), 1);
    EXPECT_EQ(set.best_match("source.c "), 2);
    EXPECT_EQ(set.best_match("text "), -1);
    EXPECT_TRUE(set.match("text comment "));
    EXPECT_FALSE(set.match("text faulty "));
}
