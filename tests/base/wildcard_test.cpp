#include "base/wildcard.h"

#include <gtest/gtest.h>

TEST(Wildcard, MatchesCodePoints)
{
    const struct
    {
        std::string pattern, text;
        bool expected;
    } cases[] = {
        { "Makefile*", "makefile.am", true },
        { "?.c", "ab.c", false },
        { "a?c", "aéc", true },
        { "É", "é", false }, // only ASCII is folded
        { "*a", "aba", true },
        { "a*c", "abcbc", true },
        { "a*b*c", "acb", false },
        { "ab", "abc", false },
        { "", "anything", true },
        { "x*", "", false },
        { "***", "", true },
        { "*?*", "", false },
        { "a?z", "a\xFFz", true }, // a byte of invalid UTF-8 is one unit, equal only to itself
        { "*\xFE", "a\xFF", false },
        { "*.c", "\xE2.c", true },
        { "*a*a*a*a*a*a*a*a*a*a*b", std::string(10'000, 'a'), false }, // and it ends
    };
    for (auto& c : cases)
        EXPECT_EQ(wildcard_imatch(c.pattern, c.text), c.expected) << c.pattern;
    EXPECT_FALSE(wildcard_match("Makefile*", "makefile.am"));
    EXPECT_TRUE(wildcard_match("Makefile*", "Makefile.am"));
}

TEST(Wildcard, ThePatternsClassDecidesWhatItSees)
{
    const struct
    {
        const char* pattern;
        pattern_classification classification;
        bool as_entry, as_path;
    } cases[] = {
        { "*.PYC", suffix_pattern, true, true },   { "*", name_pattern, true, true },
        { "*.py?", name_pattern, true, true },     { "main.*", name_pattern, true, false },
        { "*pkg*", name_pattern, false, true },    { "pkg/main", path_pattern, true, false },
        { "kg/main", path_pattern, false, false }, { "/x/*", path_pattern, true, true },
        { "/pkg/*", path_pattern, false, false },  { "*/main", path_pattern, false, false },
    };
    for (auto& c : cases)
    {
        const parsed_pattern parsed = parse_pattern(c.pattern);
        EXPECT_EQ(parsed.classification, c.classification) << c.pattern;
        EXPECT_EQ(wildcard_imatch(std::vector{ parsed }, "main.pyc", "/x/pkg"), c.as_entry) << c.pattern;
        EXPECT_EQ(wildcard_imatch(std::vector{ parsed }, "/x/pkg/main.pyc"), c.as_path) << c.pattern;
    }
}

TEST(Wildcard, AnExclusionWinsOverAnInclusion)
{
    include_exclude_filter filter{ .exclude = { parse_pattern("*.o"), parse_pattern("gen/") } };
    EXPECT_TRUE(wildcard_imatch(filter, "README", "/src"));
    EXPECT_FALSE(wildcard_imatch(filter, "/src/main.o"));

    filter.include = { parse_pattern("*.c") };
    EXPECT_TRUE(wildcard_imatch(filter, "main.c", "/src"));
    EXPECT_FALSE(wildcard_imatch(filter, "README", "/src"));
    EXPECT_FALSE(wildcard_imatch(filter, "main.c", "/src/gen"));
}
