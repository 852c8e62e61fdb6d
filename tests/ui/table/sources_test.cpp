#include "tests/support/random_input.h"
#include "tests/ui/settings/catalogue_fixture.h"
#include "tests/ui/table/test_rows.h"
#include "ui/table/catalogue_data_source.h"
#include "ui/table/concat_table_data_source.h"
#include "ui/table/drag_data_source.h"
#include "ui/table/expandable_table_data_source.h"
#include "ui/table/group_table_data_source.h"
#include "ui/table/string_table.h"

namespace
{

// Level, descendants and parent of each row, and "+" where it is expandable.
std::string shape_of(table_data_source& source)
{
    std::vector<std::string> rows;
    for (int row = 0; row < source.get_num_rows(); ++row)
        rows.push_back(std::to_string(source.get_row_indentation_level(row)) + '/' +
                       std::to_string(source.get_row_num_children(row)) + '/' +
                       std::to_string(source.get_row_parent(row)) + (source.is_expandable(row) ? "+" : ""));
    return joined(rows);
}

// Keeps a copy of the rows by the reports alone.
struct mirror : table_data_source::subscriber
{
    explicit mirror(table_data_source* source)
    {
        source->set_subscriber(this);
        rows_inserted(0, source->get_num_rows(), false);
    }

    void begin_update() override {}
    void end_update() override {}
    void rows_updated(int, int) override {}
    void rows_inserted(int first, int count, bool animate) override
    {
        animated += animate;
        for (int row = first; row < first + count; ++row)
            rows.insert(rows.begin() + row, name_of(source().create_control(row).get()));
    }
    void rows_erased(int first, int count, bool) override
    {
        ASSERT_LE(size_t(first + count), rows.size());
        rows.erase(rows.begin() + first, rows.begin() + first + count);
    }

    std::vector<std::string> rows;
    int animated = 0; // insertions
};

TEST(TableDataSource, EitherSideMayGoFirst)
{
    auto source = std::make_unique<outline_source>("a b");
    std::make_unique<report_log>(source.get()).reset();
    source->insert(0, "c");

    report_log log(source.get());
    source->report_begin_update();
    source->insert(0, "d");
    source.reset();
    EXPECT_EQ(log.take(), "( +0,1 ( -0,4 ) )");
    EXPECT_EQ(log.source().get_num_rows(), 0);
}

TEST(TableDataSource, BatchesStayBalancedWhenTheSubscriberChanges)
{
    outline_source source;
    report_log first(&source);
    source.report_begin_update();
    report_log second(&source);
    source.report_end_update();
    EXPECT_EQ(first.take(), "( )");
    EXPECT_EQ(second.take(), "");
}

TEST(StringTable, ReportsItsChanges)
{
    start_main_loop(); // for the fonts
    string_table strings;
    report_log log(&strings);
    for (const char* text : { "a", "b", "c" })
        strings.push_back(text);
    EXPECT_TRUE(strings.move_row(1, 1, -1));
    EXPECT_TRUE(strings.move_row(0, 2, -1));
    strings.erase(strings.begin());
    EXPECT_EQ(names_of(strings), "c a");
    EXPECT_EQ(log.take(), "+0,1 +1,1 +2,1 ( -0,1 +2,1 ) -0,1");
}

TEST(ConcatSource, NumbersTheRowsThrough)
{
    outline_source first("a b"), empty;
    auto last = std::make_unique<outline_source>("c .d");
    concat_table_data_source all;
    report_log log(&all);
    all.add_source(last.get(), false);
    all.insert_source(0, &first, false);
    all.insert_source(1, &empty, false);
    last->insert(2, ".e");
    EXPECT_EQ(log.take(), "( +0,2 ) ( +0,2 ) ( +2,0 ) +4,1");
    EXPECT_EQ(names_of(all), "a b c .d .e");
    EXPECT_EQ(shape_of(all), "0/0/-1 0/0/-1 0/2/-1+ 1/0/2 1/0/2");
    EXPECT_EQ(all.calc_source_row_offset(last.get()), 2);
    EXPECT_FALSE(all.create_control(5));

    last.reset();
    all.remove_source(&first, false);
    all.remove_source(&first, false);
    first.erase(0, 1);
    EXPECT_EQ(log.take(), "( -2,3 ) ( -0,2 )");
    EXPECT_EQ(all.get_num_rows(), 0);
}

TEST(ConcatSource, MovesRowsWithinOneSource)
{
    const struct
    {
        int from, to, parent;
        std::vector<int> passed_on;
    } cases[] = {
        { 2, 4, -1, { 0, 2, -1 } }, { 3, 4, 2, { 1, 2, 0 } }, { 3, 4, 9, { 1, 2, -1 } },
        { 2, 1, -1, {} },           { 2, 4, 0, {} },          { 2, 5, -1, {} },
    };
    for (const auto& c : cases)
    {
        outline_source first("a b"), second("c d e");
        concat_table_data_source all;
        all.add_source(&first, false);
        all.add_source(&second, false);
        EXPECT_EQ(all.move_row(c.from, c.to, c.parent), !c.passed_on.empty());
        EXPECT_EQ(second.last_move, c.passed_on) << c.from << ' ' << c.to << ' ' << c.parent;
    }
}

TEST(GroupSource, PutsAHeadingAboveTheRows)
{
    start_main_loop();
    outline_source child("a .b c");
    group_table_data_source group(&child);
    report_log log(&group);
    group.set_parent_name("H");
    group.set_parent_name("H");
    EXPECT_EQ(names_of(group), "H a .b c");
    EXPECT_EQ(shape_of(group), "0/3/-1+ 1/1/0+ 2/0/1 1/0/0");

    EXPECT_FALSE(group.move_row(3, 0, -1));
    EXPECT_TRUE(group.move_row(3, 1, 0));
    EXPECT_EQ(child.last_move, std::vector({ 2, 0, -1 }));
    EXPECT_EQ(log.take(), "~0,1 ( -3,1 +1,1 )");

    inline_group_table_data_source inline_group(&child);
    EXPECT_EQ(shape_of(inline_group), "0/0/-1 0/0/-1 0/1/-1+ 1/0/2");
}

using CatalogueSource = catalogue_fixture;

TEST_F(CatalogueSource, FollowsTheDisk)
{
    create({ "A/x", "A/y", "z" });
    start_scan(folder.path());
    catalogue_data_source source(cat);
    expandable_table_data_source shown(&source);
    mirror copy(&shown);
    shown.expand_all();
    drain_main_queue();
    EXPECT_EQ(shape_of(source), "0/4/-1+ 1/2/0+ 2/0/1 2/0/1 1/0/0");
    shown.expand_all();
    const std::string root = copy.rows.at(0);
    EXPECT_EQ(joined(copy.rows), root + " A x y z");
    EXPECT_EQ(copy.animated, 0);

    remove("A");
    create({ "B/hidden", "a" });
    refresh();
    EXPECT_EQ(joined(copy.rows), root + " B a z");
    EXPECT_EQ(copy.animated, 2);
    shown.validate();
}

TEST(DragSource, HidesOneRowAndAddsAnother)
{
    outline_source real("a b c d e");
    drag_data_source rows(&real, 2);
    report_log log(&rows);
    rows.set_inserted_control(new outline_source::item("*"));
    rows.set_inserted_row(0);
    EXPECT_EQ(names_of(rows), "* a b d e");
    EXPECT_EQ(rows.source_to_local(2), -1);
    EXPECT_EQ(rows.source_to_local(3), 3);
    rows.set_inserted_row(3);
    EXPECT_EQ(log.take(), "( +0,1 ) ( -0,1 +3,1 )");

    real.erase(1, 4);
    EXPECT_EQ(log.take(), "( -1,2 -2,1 )");
    EXPECT_EQ(names_of(rows), "a *");
    EXPECT_EQ(rows.get_erased_row(), -1);
}

TEST(DragSource, ReportsExactlyWhatItShows)
{
    for (random_input random(0.3); random.has_time();)
    {
        outline_source real(6);
        const int dragged = int(random.below(7)) - 1;
        drag_data_source rows(&real, dragged);
        mirror copy(&rows);
        rows.set_inserted_control(new outline_source::item("*"));
        rows.set_inserted_row(int(random.below(7)) - 1);

        const int first = int(random.below(7));
        if (random.one_in(2))
            real.insert(first, "x y");
        else
            real.erase(first, int(random.below(7 - first)));
        ASSERT_EQ(joined(copy.rows), names_of(rows));
        ASSERT_EQ(std::ranges::count(copy.rows, std::to_string(dragged)), 0);
    }
}

TEST(ExpandableSource, RemembersWhatWasOpenBelow)
{
    outline_source tree("a .b ..c .d e");
    expandable_table_data_source shown(&tree);
    report_log log(&shown);
    EXPECT_EQ(names_of(shown), "a e");

    shown.expand_row(0, false);
    EXPECT_EQ(log.take(), "( +1,1 +2,1 )");
    shown.expand_row(1, false);
    EXPECT_EQ(shape_of(shown), "0/3/-1+ 1/1/0+ 2/0/1 1/0/0 0/0/-1");
    log.take();
    shown.collapse_row(0, false);
    EXPECT_EQ(log.take(), "( -1,1 -1,1 -1,1 )");

    tree.insert(3, "..new");
    tree.report_rows_updated(1, 5);
    EXPECT_EQ(log.take(), "( ) ( ~1,1 )");
    shown.expand_row(0, false);
    EXPECT_EQ(names_of(shown), "a .b ..c ..new .d e");

    shown.recurse_collapse_row(0);
    shown.expand_row(0, false);
    EXPECT_EQ(names_of(shown), "a .b .d e");
    shown.recurse_expand_row(0);
    EXPECT_EQ(shown.get_num_rows(), 6);
}

} // namespace
