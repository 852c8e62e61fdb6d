#include "ui/settings/value.h"

#include "tests/support/value_literal.h"

#include <cmath>
#include <gtest/gtest.h>

TEST(Value, IsOrderedByKindAndThenByPayload)
{
    const value_array sorted = parsed("[null, -1, 1, 5, false, true, 1.0, 1.5, '', 'B', '_', 'a', 'ab', 'é',"
                                      " [], [1, 2], [1, 2, 0], [1, 2, 9], [1, 3],"
                                      " {}, {'a': 1}, {'a': 1, 'b': 0}, {'a': 2}, {'b': 0}]")
                                   .as_vector();
    for (const value& a : sorted)
        for (const value& b : sorted)
        {
            EXPECT_EQ(a < b, &a < &b) << a << " and " << b;
            EXPECT_EQ(a == b, &a == &b) << a << " and " << b;
        }

    const value nan = NAN;
    EXPECT_FALSE(nan == nan || nan < nan);
    EXPECT_LT(value(value_array{ nan, 1 }), value(value_array{ nan, 2 }));
    EXPECT_EQ(value(0.0), value(-0.0));
}

TEST(Value, ComparesDeepTreesInOnePass)
{
    const value deep = parsed(std::string(500, '[') + std::string(500, ']'));
    EXPECT_FALSE(deep < value(deep));
}

TEST(Value, TakesItsKindFromTheType)
{
    const value_array made = { true, 7, 4294967295u, size_t(1) << 40, 0.5f, "text", const_substring("view") };
    EXPECT_EQ(value(made), parsed("[true, 7, -1, 1099511627776, 0.5, 'text', 'view']"));
    static_assert(!std::is_constructible_v<value, value*>, "a pointer would become a boolean");
}

TEST(Value, CanBeAssignedAPartOfItself)
{
    const std::string inner = "['a text that is too long to lie inside its string', [2]]";
    value v = parsed("[{'key': " + inner + "}, 3]");
    v = std::as_const(v);
    v = v.as_vector()[0];
    v = std::move(v.as_map()["key"]);
    EXPECT_EQ(v, parsed(inner));
}

TEST(Value, CopyToReplacesTheEntriesOfAMap)
{
    value target = parsed("{'old': 1, 'inner': {'a': [1], 'b': 2}}");
    const value before = target;
    EXPECT_FALSE(parsed("[1]").copy_to(&target.as_map()));
    EXPECT_TRUE(target.copy_to(&target.as_map()));
    EXPECT_EQ(target, before);

    EXPECT_TRUE(target.as_map()["inner"].copy_to(&target.as_map()));
    EXPECT_EQ(target, parsed("{'a': [1], 'b': 2}"));
}

TEST(Value, Animates)
{
    struct
    {
        value a, b;
        double distance, t;
        value between;
    } cases[] = {
        { 10, 3, 7, 1, 3 },
        { 0, 10, 10, 0.25, 2 },
        { 0, -10, 10, 0.25, -2 },
        { 10.0, 0.0, 10, 0.25, 7.5 },
        { 1, 2.5, 1, 0.9, 2.5 },
        { "a", "b", 1, 0.49, "a" },
        { "a", "b", 1, 0.5, "b" },
        { "a", "a", 0, 0.5, "a" },
        { true, false, 1, NAN, false },
        { INT64_MIN, INT64_MAX, 0x1p64, 0, INT64_MIN },
        { 0, INT64_MAX, 0x1p63, 2, INT64_MAX },
    };
    for (auto& c : cases)
    {
        EXPECT_EQ(distance(c.a, c.b), c.distance) << c.a << " to " << c.b;
        EXPECT_EQ(interpolate(c.a, c.b, c.t), c.between) << c.a << " to " << c.b;
    }
}
