#include "base/memory_arena.h"
#include "base/string_buffer.h"

#include <gtest/gtest.h>

using namespace std::string_view_literals;

TEST(Substring, OrdersBySignedBytes)
{
    const struct
    {
        const_substring a, b;
        int exact, ignoring_case;
    } cases[] = {
        { "abc", "abcd", -1, -1 }, { "b", "a", 1, 1 },
        { "ABC", "abc", -32, 0 },  { "[", "a", -6, -6 }, // only letters are folded
        { {}, "", 0, 0 },          { "\xE9", "a", -23 - 'a', -23 - 'a' },
    };
    for (auto& c : cases)
    {
        EXPECT_EQ(c.a.compare(c.b), c.exact) << c.a;
        EXPECT_EQ(c.a.icompare(c.b), c.ignoring_case) << c.a;
        EXPECT_EQ(c.a < c.b, c.exact < 0) << c.a;
        EXPECT_EQ(c.a == c.b, c.exact == 0) << c.a;
    }
}

TEST(Substring, SearchesWithinItsBounds)
{
    const const_substring text = const_substring("Hello World, and more").substr(0, 11);
    const auto at = [&](const char* found) { return found ? found - text.begin() : -1; };

    EXPECT_EQ(at(text.find('o')), 4);
    EXPECT_EQ(at(text.rfind('o')), 7);
    EXPECT_EQ(at(text.find(',')), -1);
    EXPECT_EQ(at(text.find("")), 0);
    EXPECT_EQ(at(text.find("World")), 6);
    EXPECT_EQ(at(text.find("World,")), -1);
    EXPECT_EQ(at(text.find("WORLD")), -1);
    EXPECT_EQ(at(text.find_ignore_case("wORLD")), 6);
    EXPECT_EQ(at(text.find_first_of("ol")), 2);
    EXPECT_EQ(at(text.find_last_of("ol")), 9);
    EXPECT_TRUE(text.begins_with_ignore_case("hELL") && text.ends_with_ignore_case("LD"));
    EXPECT_FALSE(text.begins_with("Hello World,") || text.ends_with("LD"));

    EXPECT_EQ(const_substring().rfind('x'), nullptr);
    EXPECT_EQ(const_substring().find_last_of("x"), nullptr);
}

TEST(Substring, AZeroByteEndsPrefixTestsButNotEquality)
{
    const const_substring text = "a\0b"sv;
    EXPECT_TRUE(text.begins_with("a\0c"sv));
    EXPECT_NE(text, const_substring("a\0c"sv));
    EXPECT_EQ(text.find_first_of("x"), text.begin() + 1);
}

TEST(Substring, TrimsAndStaysWritable)
{
    EXPECT_EQ(trim(" \t ", " \t"), "");
    EXPECT_EQ(trim_front(" a ", " "), "a ");
    EXPECT_EQ(trim_back(" a ", " "), " a");

    std::string text = "  ab ";
    const substring inner = trim(substring(text), " ");
    inner.back() = 'X';
    EXPECT_EQ(text, "  aX ");
    EXPECT_EQ(intersection(inner, substring(text).substr(3)), "X");
}

TEST(StringBuffer, LeavesTheInlineStorageOnlyWhenItMust)
{
    string_buffer buffer;
    const char* inline_storage = buffer.data();
    for (int i = 0; i < 512; ++i)
        buffer.push_back('x');
    EXPECT_EQ(buffer.data(), inline_storage);

    EXPECT_EQ(buffer.c_str(), std::string(512, 'x'));
    EXPECT_EQ(buffer.capacity(), 1024u);
    buffer.append(std::string(4488, 'y'));
    EXPECT_EQ(buffer.capacity(), 8192u);

    memory_arena arena(64);
    const const_substring copy = buffer.copy_to(&arena);
    buffer.clear_and_release();
    EXPECT_EQ(copy, std::string(512, 'x') + std::string(4488, 'y'));
    EXPECT_EQ(buffer.data(), inline_storage);

    buffer.append(std::string(512, 'z')); // keeps room for a terminator
    EXPECT_EQ(buffer.capacity(), 1024u);
}

TEST(StringBuffer, RefusesASizeThatItCannotCount)
{
    string_buffer buffer("kept");
    EXPECT_THROW(buffer.resize(size_t(1) << 32), std::length_error);
    EXPECT_EQ(buffer.view(), "kept");
}
