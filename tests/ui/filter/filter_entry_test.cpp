#include "ui/filter/filter_entry.h"

#include "tests/support/package_fixture.h"

#include <gtest/gtest.h>

namespace
{

std::vector<int> costs(const_substring text)
{
    string_buffer buffer("what it held");
    std::vector<int> list;
    for (char cost : build_cost_string(text, &buffer))
        list.push_back(int8_t(cost));
    return list;
}

} // namespace

TEST(FilterEntry, CostsFavourWordStartsAndTheFileName)
{
    struct
    {
        const char* text;
        std::vector<int> expected;
    } cases[] = {
        { "", {} },
        { "ab", { -84, 1 } },
        { "FooBar.txt", { -82, 4, 5, -79, 7, 8, 9, -34, 7, 7 } },
        { "src/foo_bar.cc", { -43, 43, 44, 45, -78, 8, 9, 10, -75, 11, 12, 13, -27, 13 } },
        { "a/b/c", { -41, 45, -39, 47, -80 } },
        { "a/b/", { -41, 45, -79, 6 } }, // the last slash begins no name
        { "AB.C -d", { -82, 4, 5, -79, 7, -76, -74 } },
    };
    for (auto& c : cases)
        EXPECT_EQ(costs(c.text), c.expected) << c.text;
    EXPECT_EQ(costs(std::string(300, 'a')).back(), 127);
}

TEST(FilterEntry, NormalisesWhitespaceAndAsciiCase)
{
    string_buffer buffer;
    EXPECT_EQ(preprocess_filter("A\t\r\n É\f", &buffer, false, false), "A    É\f");
    EXPECT_EQ(preprocess_filter("A\t\r\n É\f", &buffer, true, true), "aÉ\f");
}

TEST(FilterEntry, IsMadeForEachFileOfACatalogue)
{
    package_fixture packages;
    packages.write("User/My\tNotes.txt", "");
    std::vector<const catalogue::file*> files;
    packages.packages()->scan("*.txt", &files);

    memory_arena arena(1024);
    std::vector<filter_entry> entries(1);
    build_entries_from_catalogue_files(files, &entries, &arena);
    packages.remove("User");

    ASSERT_EQ(entries.size(), 2u);
    string_buffer cost;
    EXPECT_EQ(entries[1].text, "User/My\tNotes.txt");
    EXPECT_EQ(entries[1].filter_text, "user/my notes.txt");
    EXPECT_EQ(entries[1].cost, build_cost_string(entries[1].text, &cost));
}
