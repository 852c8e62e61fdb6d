#include "ui/settings/value_conversion.h"

#include "tests/support/value_literal.h"

#include <gmock/gmock.h>
#include <optional>

using testing::ElementsAre;

namespace
{

// Nothing when the value is refused, which must leave the target alone.
template <class T>
std::optional<T> read(const value& v, const T initial = {})
{
    T target = initial;
    if (from_value(v, &target))
        return target;
    EXPECT_EQ(target, initial) << v;
    return std::nullopt;
}

template <class T>
void expect_form(const T& x, const char* form)
{
    EXPECT_EQ(to_value(x), parsed(form));
    EXPECT_EQ(read<T>(parsed(form)), x) << form;
}

} // namespace

TEST(ValueConversion, EveryTypeHasItsForm)
{
    expect_form(true, "true");
    expect_form(4294967295u, "-1");
    expect_form(~0ull, "-1");
    expect_form(0.5f, "0.5");
    expect_form(std::wstring(L"é"), "'é'");
    expect_form(point{ 1, 2 }, "[1.0, 2.0]");
    expect_form(vector2i{ 1, 2 }, "[1, 2]");
    expect_form(rect{ 1, 2, 3, 4.5 }, "[1.0, 2.0, 3.0, 4.5]");
    expect_form(color{ 1, 2, 3, 255 }, "[1, 2, 3, 255]");
    expect_form(value_map{ { "a", 1 } }, "{'a': 1}");
    expect_form(std::vector{ parse_pattern("*.o"), parse_pattern("a/b") }, "['*.o', 'a/b']");
    expect_form(std::vector<recti>{ { 1, 2, 3, 4 } }, "[[1, 2, 3, 4]]");
    expect_form(std::vector<std::pair<std::string, std::string>>{ { "a", "b" } }, "[['a', 'b']]");

    std::string text = "ab";
    EXPECT_EQ(to_value(std::vector<substring>{ text }), parsed("['ab']"));
}

TEST(ValueConversion, NumbersOfEitherKindAreCutToFit)
{
    EXPECT_EQ(read<int>(2.9), 2);
    EXPECT_EQ(read<int>(-2.9), -2);
    EXPECT_EQ(read<int>(4294967297), 1);
    EXPECT_EQ(read<int>(1e10), INT32_MAX);
    EXPECT_EQ(read<int>(NAN, 5), 0);
    EXPECT_EQ(read<unsigned>(-1.0), 4294967295u);
    EXPECT_EQ(read<long long>(0x1p63), INT64_MAX);
    EXPECT_EQ(read<long long>(-HUGE_VAL), INT64_MIN);
    EXPECT_EQ(read<unsigned long long>(0x1p63), 1ull << 63);
    EXPECT_EQ(read<unsigned long long>(-5.0), 0u);
    EXPECT_EQ(read<double>(3), 3.0);

    EXPECT_FALSE(read<bool>(1) || read<int>(true, 5) || read<double>("1", 5) || read<std::string>(1, "kept"));
    EXPECT_EQ(read<std::wstring>("\xC3", L"replaced"), L"");
}

TEST(ValueConversion, GeometryAndColoursAreReadWholeOrNotAtAll)
{
    EXPECT_EQ(read<point>(2), (point{ 2, 2 }));
    EXPECT_EQ(read<point>(parsed("[1, 2.5]")), (point{ 1, 2.5 }));
    EXPECT_EQ(read<recti>(5.5), (recti{ 5, 5, 5, 5 }));
    EXPECT_EQ(read<recti>(parsed("[1, 2]")), (recti{ 1, 2, 1, 2 }));
    EXPECT_EQ(read<color>(parsed("[255, 0, 0]")), (color{ 255, 0, 0, 255 }));
    EXPECT_EQ(read<color>(parsed("[256, -1, 0, 1.9]")), (color{ 0, 255, 0, 1 }));

    for (const char* text : { "'1'", "[]", "[1]", "[1, 'x']", "[1, 2, 'x']", "[1, 2, 3, 'x']", "[1, 2, 3, 4, 5]" })
        EXPECT_FALSE(read<vector2i>(parsed(text)) || read<rect>(parsed(text)) || read<color>(parsed(text))) << text;
    EXPECT_FALSE(read<rect>(parsed("[1, 2, 3]")) || read<color>(parsed("[1, 2]")) || read<color>(1));
}

TEST(ValueConversion, AListIsAppendedToUntilAnElementIsRefused)
{
    std::vector<double> numbers = { 9 };
    EXPECT_FALSE(from_value(1, &numbers));
    EXPECT_FALSE(from_value(parsed("[1, 'x', 3]"), &numbers));
    EXPECT_THAT(numbers, ElementsAre(9, 1, 0));

    std::vector<std::pair<int, int>> pairs;
    EXPECT_FALSE(from_value(parsed("[[1, 2], [3, 'x'], [5, 6]]"), &pairs));
    EXPECT_FALSE(from_value(parsed("[[7, 8, 9]]"), &pairs));
    EXPECT_THAT(pairs, ElementsAre(std::pair(1, 2), std::pair(3, 0), std::pair(0, 0)));
}

TEST(ValueConversion, ChildrenAreMembersOfMaps)
{
    value parent = parsed("{'text': 1, 'list': [1], 'map': {}}");
    value_map& members = parent.as_map();
    set_child(members, "text", "literal");
    set_child(members, "wide", L"é");
    EXPECT_EQ(parent, parsed("{'text': 'literal', 'wide': 'é', 'list': [1], 'map': {}}"));

    const_substring text;
    const value* any = nullptr;
    const value_array* list = nullptr;
    const value_map* map = nullptr;
    EXPECT_FALSE(get_child(parent, "missing", &any) || get_child(parsed("['text']"), "text", &any) ||
                 get_child(parent, "map", &list) || get_child(parent, "list", &map));
    EXPECT_FALSE(any || list || map);

    EXPECT_TRUE(get_child(members, "text", &text) && get_child(parent, "wide", &any) &&
                get_child(parent, "list", &list) && get_child(parent, "map", &map));
    EXPECT_EQ(text.data(), members["text"].as_string().data());
    EXPECT_EQ(any, &members["wide"]);
    EXPECT_EQ(list, &members["list"].as_vector());
    EXPECT_EQ(map, &members["map"].as_map());
}
