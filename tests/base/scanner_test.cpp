#include "base/scanner.h"

#include <gtest/gtest.h>

using namespace std::string_literals;

TEST(Scanner, SkipsCommentsAndCountsLines)
{
    const struct
    {
        const char *text, *rest;
        unsigned line;
    } cases[] = {
        { " // one\n/* two\nthree */\t\rx", "x", 2 },
        { "/*/ */x", "x", 0 },
        { "/* open\n", "", 1 },
        { "// no line feed", "", 0 },
        { "/", "/", 0 },
    };
    for (auto& c : cases)
    {
        scanner s(c.text, "//", "/*", "*/");
        s.advance();
        EXPECT_EQ(const_substring(s.cur, s.end), c.rest) << c.text;
        EXPECT_EQ(s.line, c.line) << c.text;
        EXPECT_EQ(s.error, nullptr);
    }
}

TEST(Scanner, DecodesAString)
{
    scanner s(R"("a\"\/\\\b\f\n\r\t\u00e9\u0000é",)", "", "", "");
    std::string text;
    ASSERT_TRUE(parse_string(s, &text));
    EXPECT_EQ(text, "a\"/\\\b\f\n\r\té\0é"s);
    EXPECT_STREQ(s.cur, ",");
}

TEST(Scanner, ReportsABadStringAtItsOpeningQuote)
{
    const std::pair<std::string, const char*> cases[] = {
        { "\"a\nb\"", "Unexpected newline" },
        { R"("\x")", "Invalid escape" },
        { R"("\uD83D\uDE00")", "Invalid codepoint" },
        { R"("\u123")", "\\u requires exactly 4 hex digits to follow" },
        { R"("\u12)", "\\u requires exactly 4 hex digits to follow" },
        { R"("open)", nullptr },
        { R"("open\)", nullptr },
        { "plain", nullptr },
    };
    for (auto& [literal, error] : cases)
    {
        SCOPED_TRACE(literal);
        const std::string source = "\n  " + literal;
        scanner s(source, "", "", "");
        s.advance();
        std::string text = "old";
        EXPECT_FALSE(parse_string(s, &text));
        EXPECT_EQ(text, "old");

        s.set_error("second");
        EXPECT_STREQ(s.error, error ? error : "second");
        EXPECT_EQ(s.error_column, 2u);
        EXPECT_EQ(s.cur, s.end);
    }
}
