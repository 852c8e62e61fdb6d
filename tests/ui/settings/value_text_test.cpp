#include "tests/support/random_input.h"
#include "ui/settings/error.h"
#include "ui/settings/value_parser.h"
#include "ui/settings/value_writer.h"

#include <bit>
#include <cmath>
#include <gtest/gtest.h>

using namespace std::string_literals;

namespace
{

struct parse_result
{
    // The text gets a heap block of its exact size, so that the sanitizer sees any read beyond it.
    explicit parse_result(std::string_view text)
    {
        std::vector<char> exact(text.begin(), text.end());
        ok = parse_value({ exact.data(), exact.data() + exact.size() }, &v, &line, &column, &message);
    }

    bool ok;
    value v = "untouched";
    int line = -1, column = -1;
    const char* message = "";
};

std::string written(void (*write)(const value&, string_buffer*), const value& v)
{
    string_buffer out;
    write(v, &out);
    return out.str();
}

std::string nested(size_t depth, const std::string& inside)
{
    return std::string(depth, '[') + inside + std::string(depth, ']');
}

value random_value(random_input& random, int depth)
{
    value_array elements;
    value_map members;
    switch (random.below(depth == 0 ? 5 : 8))
    {
    case 0: return {};
    case 1: return random.one_in(2);
    case 2: return int64_t(random.engine()) >> random.below(64);
    case 3: return (double(random.below(2'000'000)) - 1e6) / 64; // exact in 12 digits
    case 4: return random.bytes(40);
    case 5:
        for (size_t n = random.below(5); n > 0; --n)
            elements.push_back(random_value(random, depth - 1));
        return elements;
    default:
        for (size_t n = random.below(5); n > 0; --n)
            members[random.bytes(4)] = random_value(random, depth - 1);
        return members;
    }
}

} // namespace

TEST(ValueParser, Reads)
{
    struct
    {
        const char* text;
        value expected;
    } cases[] = {
        { "null", {} },
        { " [true,false ,[ ],{ }]\r\n", value_array{ true, false, value_array(), value_map() } },
        { R"({"z": "a\n\u00e9//", "id": [1], "id": 2})", value_map{ { "id", 2 }, { "z", "a\né//" } } },
        { R"({"a": {"x": 1}, "b": [1], "a": {"y": 2}, "b": [2]})",
          value_map{ { "a", value_map{ { "y", 2 } } }, { "b", value_array{ 2 } } } },
        { "/*a*/{//b\n\"k\"/**/:/**/1/**/}//c", value_map{ { "k", 1 } } },
        { "1 /* left open", 1 },
        { "-12", -12 },
        { "007", 7 },
        { "-", 0 },
        { "9223372036854775808", INT64_MIN },
        { "18446744073709551615", -1 },
        { "-18446744073709551615", 1 },
        { "18446744073709551616", -1 },
        { "-18446744073709551616", -1 },
        { "1.", 1.0 },
        { "1e5", 1e5 },
        { "2E-3", 2e-3 },
        { "2.5E+", 2.5 },
        { "0e", 0.0 },
        { "-.5", -0.5 },
        { "-.", 0.0 },
        { "-1e999", -HUGE_VAL },
        { "1e-999", 0.0 },
        { "5e-324", 5e-324 },
    };
    for (auto& c : cases)
    {
        parse_result result(c.text);
        EXPECT_TRUE(result.ok) << c.text << ": " << result.message;
        EXPECT_EQ(result.v, c.expected) << c.text;
    }
}

TEST(ValueParser, TellsWhereAndWhyItFails)
{
    const char* no_value = "Expected value";
    const char* trailing = "Unexpected trailing characters";
    const char* comma = "Trailing comma before closing bracket";
    const char* no_comma = "Unexpected character, expected a comma or closing bracket";
    struct
    {
        const char *text, *message;
        int line, column;
    } cases[] = {
        { "", "No data", 0, 0 },
        { " // a\n/*\n*/ ", no_value, 2, 3 },
        { "\xEF\xBB\xBF{}", no_value, 0, 0 },
        { "+1", no_value, 0, 0 },
        { ".5", no_value, 0, 0 },
        { "True", no_value, 0, 0 },
        { "nul", no_value, 0, 0 },
        { "truex", trailing, 0, 4 },
        { "0x10", trailing, 0, 1 },
        { "1.2.3", trailing, 0, 3 },
        { "1e+-2", trailing, 0, 3 },
        { "[", no_value, 0, 1 },
        { "[1", "Expected character", 0, 2 },
        { "[1,", no_value, 0, 3 },
        { "[,1]", no_value, 0, 1 },
        { "[1, 2,\n\t]\n\n", comma, 1, 1 },
        { "[\"é\" 2]", no_comma, 0, 6 },
        { "[1}", no_comma, 0, 2 },
        { "{", "Expected string", 0, 1 },
        { "{\"a\":1,", "Expected string", 0, 7 },
        { "{\"a\":1", "Expected character", 0, 6 },
        { "{\"a\":1, }", comma, 0, 8 },
        { "{ a: 1}", no_value, 0, 2 },
        { "{\"a\" 1}", "Expected ':'", 0, 5 },
        { "{\"a\": }", no_value, 0, 6 },
        { "[ \"never closed", no_value, 0, 2 },
        { "[\n \"a\nb\"]", "Unexpected newline", 1, 1 },
        { "{\"\\q\": 1}", "Invalid escape", 0, 1 },
    };
    for (auto& c : cases)
    {
        parse_result result(c.text);
        EXPECT_FALSE(result.ok) << c.text;
        EXPECT_TRUE(result.v.is_null()) << c.text;
        EXPECT_STREQ(result.message, c.message) << c.text;
        EXPECT_EQ(std::pair(result.line, result.column), std::pair(c.line, c.column)) << c.text;
    }

    value v;
    error failure = { .operation = "parse file" };
    EXPECT_FALSE(parse_value("\n[1,]", "/x/a.json", &v, &failure));
    EXPECT_EQ(failure.format(), "Error trying to parse file: "s + comma + " in /x/a.json:2:4");
}

TEST(ValueParser, NestsAtMost512Deep)
{
    EXPECT_TRUE(parse_result(nested(512, "")).ok);
    EXPECT_TRUE(parse_result(nested(511, "1")).ok);

    struct
    {
        std::string text;
        int column;
    } too_deep[] = {
        { nested(513, ""), 512 },
        { nested(512, " 1"), 513 },
        { nested(511, "{\"a\": 1}"), 516 }, // right after the colon
        { std::string(1'000'000, '['), 512 },
    };
    for (auto& c : too_deep)
    {
        parse_result result(c.text);
        EXPECT_STREQ(result.message, "Maximum stack depth exceeded");
        EXPECT_EQ(result.column, c.column);
    }
}

TEST(ValueWriter, WritesThreeForms)
{
    const value v = value_map{ { "caption", "a\"" },
                               { "children", value_array{ true, {}, 2.0, value_array() } },
                               { "id", value_map() } };
    EXPECT_EQ(written(write_value, v), R"({"caption": "a\"", "children": [true, null, 2.0, []], "id": {}})");
    EXPECT_EQ((std::ostringstream() << v).str(), R"({caption: a", children: [true, null, 2, []], id: {}})");
    EXPECT_EQ(written(write_pretty_value, v), "{\n"
                                              "\t\"caption\": \"a\\\"\",\n"
                                              "\t\"children\":\n"
                                              "\t[\n"
                                              "\t\ttrue,\n"
                                              "\t\tnull,\n"
                                              "\t\t2.0,\n"
                                              "\t\t[\n"
                                              "\t\t]\n"
                                              "\t],\n"
                                              "\t\"id\":\n"
                                              "\t{\n"
                                              "\t}\n"
                                              "}\n");
}

TEST(ValueWriter, WritesScalars)
{
    struct
    {
        value v;
        std::string text;
    } cases[] = {
        { INT64_MIN, "-9223372036854775808" },
        { 0.1, "0.1" },
        { -0.0, "-0.0" },
        { 1.0 / 3, "0.333333333333" },
        { 123456789012.0, "123456789012.0" },
        { 1e12, "1e+12" },
        { -HUGE_VAL, "null" }, // anything else would make the whole file unreadable
        { NAN, "null" },
        { "\t\r\0é/\n\\"s, "\"\t\r\0é/\\n\\\\\""s },
    };
    for (auto& c : cases)
        EXPECT_EQ(written(write_value, c.v), c.text);
}

TEST(ValueWriter, WritesNothingTooDeepToBeReadAgain)
{
    value deep;
    for (int i = 0; i < 600; ++i)
        deep = value_array{ std::move(deep) };
    for (const auto write : { write_value, write_pretty_value })
        EXPECT_TRUE(parse_result(written(write, value_map{ { "window", deep } })).ok);
}

TEST(ValueWriter, FormattedTextIsCutAndMarkedAsDecimal)
{
    string_buffer out("e.");
    formatted_decimal_append(&out, "%d", 2);
    formatted_append(&out, "%s", std::string(600, 'x').c_str());
    EXPECT_EQ(out.str(), "e.2.0" + std::string(511, 'x'));
}

TEST(ValueText, RandomDoublesAgreeWithTheCLibrary)
{
    for (random_input random(0.5); random.has_time();)
    {
        double number = random.one_in(2) ? std::bit_cast<double>(random.engine())
                                         : double(int64_t(random.engine())) / std::pow(10, random.below(26));
        if (!std::isfinite(number))
            continue;
        string_buffer expected;
        formatted_decimal_append(&expected, "%.12g", number);
        ASSERT_EQ(written(write_value, number), expected.str());
        ASSERT_EQ(parse_result(expected.c_str()).v, value(std::strtod(expected.c_str(), nullptr)));
    }
}

TEST(ValueText, RandomValuesComeBackAndDamagedTextsFailCleanly)
{
    for (random_input random; random.has_time();)
    {
        const value v = random_value(random, 4);
        std::string text = written(random.one_in(2) ? write_value : write_pretty_value, v);
        ASSERT_EQ(parse_result(text).v, v) << text;

        text = random.damage("/* a\n*/" + text + "// b");
        parse_result result(text);
        if (result.ok)
        {
            ASSERT_TRUE(parse_result(written(write_value, result.v)).ok) << text;
            continue;
        }
        ASSERT_TRUE(result.v.is_null()) << text;
        size_t line_start = 0;
        for (int line = 0; line < result.line; ++line)
            ASSERT_NE(line_start = text.find('\n', line_start) + 1, 0u) << text;
        ASSERT_LE(line_start + size_t(result.column), std::min(text.find('\n', line_start), text.size())) << text;
    }
}
