#include "ui/table/filter_source.h"

#include "tests/support/main_loop.h"
#include "tests/support/random_input.h"
#include "tests/support/value_literal.h"
#include "tests/ui/table/test_rows.h"
#include "ui/table/filter_label_control.h"
#include "ui/table/filter_state.h"

#include <gtest/gtest.h>

namespace
{

std::unique_ptr<filter_source> make_source(const std::vector<std::string>& texts)
{
    start_main_loop(); // for the fonts
    auto arena = std::make_unique<memory_arena>(1024);
    std::vector<filter_entry> entries;
    for (const std::string& text : texts)
        entries.push_back(make_filter_entry(text, arena.get(), true));
    return std::make_unique<filter_source>(entries, std::move(arena), "list");
}

TEST(FilterSource, RanksLikeASortOfAllEntriesWhateverWasTypedBefore)
{
    random_input random(0.5);
    std::vector<std::string> texts(200);
    for (std::string& text : texts)
        for (size_t n = random.below(9); n > 0; --n)
            text += "abC/_"[random.below(5)];
    const auto source = make_source(texts);

    for (std::string typed; random.has_time();)
    {
        typed =
            typed.size() > 4 || random.one_in(3) ? typed.substr(0, random.below(3)) : typed + "aBc "[random.below(4)];
        source->update_filter(typed);

        std::vector<filter_source::ranked_entry> expected;
        for (int i = 0; const filter_entry& e : source->get_entries())
            expected.push_back({ fuzzy_match_string(source->get_filter(), e.filter_text, e.cost, 0), i++ });
        std::sort(expected.begin(), expected.end());
        for (int row = 0; const auto [score, index] : expected)
        {
            const bool matches = score != no_fuzzy_match;
            ASSERT_EQ(source->row_for_entry_index(index), matches ? row : -1) << typed;
            ASSERT_EQ(source->entry_index_for_row(row++), matches ? index : -1) << typed;
        }
    }
}

TEST(FilterSource, TypingOnErasesOnlyTheRowsThatDropOut)
{
    const auto source = make_source({ "ab", "x", "y", "Ba", "z" });
    report_log log(source.get());
    source->update_filter("A");
    EXPECT_EQ(log.take(), "( -4,1 -1,2 ~0,2 )");
    source->update_filter(" a ");
    EXPECT_EQ(log.take(), "");
    source->update_filter("");
    EXPECT_EQ(log.take(), "( -0,2 +0,5 )");
}

TEST(FilterSource, RowsShowNamePathAndScore)
{
    const auto source = make_source({ "src/foo.c" });
    source->update_filter("sf");
    const SP<control> row = source->create_control(0);
    const auto label = [&](int i) { return static_cast<filter_label_control*>(row->children().at(i).get()); };
    EXPECT_EQ(label(0)->text, "foo.c");
    EXPECT_EQ(label(0)->matched, position_record(0b1));
    EXPECT_EQ(label(1)->matched, position_record(0b10001));
    EXPECT_STREQ(label(1)->get_theme_class_name(), "list_path_label");
    EXPECT_EQ(label(2)->text, "122");
}

TEST(FilterSource, PreselectsTheChoiceOfTheShortestFilterThatFits)
{
    std::vector<std::string> texts = { "foo a", "foo b", "foo c" };
    texts.resize(40, "foo d");
    texts.push_back("foo e");
    filter_state state;
    state.record("fo", "foo b");
    state.record("foo", "foo c");
    state.record("f", "foo e"); // too far down

    const auto source = make_source(texts);
    for (const auto& [typed, row] : { std::pair{ "f", 1 }, { "foo", 2 }, { "o", 0 } })
    {
        source->update_filter(typed);
        EXPECT_EQ(source->default_selected_row(&state), row) << typed;
    }
}

TEST(FilterState, KeepsTheNewestChoices)
{
    filter_state state;
    for (int i = 0; i <= 128; ++i)
        state.record(std::to_string(i), "old");
    state.record("5", "new");
    ASSERT_EQ(state.choices().size(), 128u);
    EXPECT_EQ(state.choices().front(), filter_state::choice("5", "new"));
    EXPECT_EQ(state.choices().back().first, "1");

    filter_state restored;
    EXPECT_TRUE(from_value(to_value(state), &restored));
    EXPECT_EQ(restored.choices(), state.choices());

    EXPECT_FALSE(from_value(parsed("{'selected_items': [['a', 'b'], ['c', 1], ['d', 'e']]}"), &restored));
    EXPECT_EQ(to_value(restored), parsed("{'selected_items': [['a', 'b'], ['c', '']]}"));
    EXPECT_FALSE(from_value(value(), &restored));
    EXPECT_TRUE(restored.choices().empty());
}

} // namespace
