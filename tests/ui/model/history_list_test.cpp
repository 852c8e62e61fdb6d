#include "ui/model/history_list.h"

#include "tests/support/value_literal.h"
#include "ui/settings/value_conversion.h"

#include <gmock/gmock.h>

using testing::ElementsAre;

namespace
{

struct recorder : history_list::listener
{
    void entry_committed(bool clear_text) override { calls.push_back(clear_text); }

    std::vector<bool> calls;
};

} // namespace

TEST(HistoryList, Commits)
{
    struct
    {
        unsigned flags;
        std::vector<std::string> committed;
        const char* expected;
    } cases[] = {
        { 0, { "x", "y", "x", "x" }, "['x', 'y', 'x']" },
        { history_list::drop_duplicates, { "x", "y", "x", "x" }, "['x', 'y']" },
        { history_list::keep_text, { "x", "" }, "['x']" },
        { history_list::allow_empty, { "x", "", "" }, "['', 'x']" },
    };
    for (auto& c : cases)
    {
        history_list list(c.flags);
        recorder field;
        list.add_listener(&field);
        for (const std::string& entry : c.committed)
            list.commit_entry(entry);
        EXPECT_EQ(to_value(list), parsed(c.expected));
        EXPECT_EQ(field.calls, std::vector(c.committed.size(), c.flags != history_list::keep_text));
    }
}

TEST(HistoryList, TakesItsOwnEntriesAsArguments)
{
    history_list list(history_list::drop_duplicates);
    from_value(parsed("['a', 'b', 'a', 'c', 'd']"), &list);
    list.commit_entry(list[3]);
    list.remove_entry(list[1]);
    EXPECT_EQ(to_value(list), parsed("['c', 'b', 'd']"));
}

TEST(HistoryList, Holds128Entries)
{
    value_array entries = { 1, value() }; // no strings
    for (int i = 0; i < 200; ++i)
        entries.insert(entries.end() - 1, std::to_string(i));

    history_list list(0);
    ASSERT_TRUE(get_child(value_map{ { "history", entries } }, "history", &list));
    list.commit_entry("new");
    ASSERT_EQ(list.size(), 128u);
    EXPECT_THAT((std::vector{ list[0], list[1], list[127] }), ElementsAre("new", "72", "198"));
}

TEST(HistoryList, HasNoRoomForWholeDocuments)
{
    const std::string too_long(history_list::longest_entry + 1, 'x');
    history_list list(history_list::keep_text);
    recorder field;
    from_value(value_array{ too_long, "a", too_long }, &list);
    list.add_listener(&field);
    list.commit_entry(too_long);
    EXPECT_EQ(to_value(list), parsed("['a']"));
    EXPECT_TRUE(field.calls.empty()) << "the field would show the entry before";
}

TEST(HistoryList, TellsListenersOfRestoringAndClearing)
{
    history_list list(history_list::keep_text);
    recorder field;
    list.add_listener(&field);
    EXPECT_TRUE(from_value(parsed("['a', 'b']"), &list));
    list.remove_entry("a");
    EXPECT_FALSE(from_value("a", &list));
    EXPECT_TRUE(list.empty());
    list.clear();
    list.remove_listener(&field);
    list.clear();
    EXPECT_THAT(field.calls, ElementsAre(false, true));
}
