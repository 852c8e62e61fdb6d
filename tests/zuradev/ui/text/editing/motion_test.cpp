#include "tests/support/random_input.h"
#include "tests/zuradev/ui/text/editing/editing_table.h"
#include "zuradev/ui/text/editing/hard_lines.h"
#include "zuradev/ui/text/editing/horizontal_motion.h"
#include "zuradev/ui/text/editing/show_in_view.h"
#include "zuradev/ui/text/editing/vertical_motion.h"
#include "zuradev/ui/text/editing/word_classes.h"

namespace
{

const Operation right = with(shiftSelectionRegions, true, false), left = with(shiftSelectionRegions, false, false);
const Operation down = with(shiftSelectionRegionsVertically, true, false, false);
const Operation up = with(shiftSelectionRegionsVertically, false, false, false);
const Operation home = with(shiftSelectionRegionsToBeginningOfVirtualLine, false);
const Operation end = with(shiftSelectionRegionsToEndOfVirtualLine, false);

class Motion : public testing::Test
{
protected:
    static int64_t caret(const view_fixture& f) { return f.view->selectionSet().back().b; }
    static void select(view_fixture& f, std::initializer_list<int64_t> carets)
    {
        f.view->mutableSelectionSet().clear();
        for (const int64_t pos : carets)
            f.view->mutableSelectionSet().add({ pos, pos });
    }

    engine_fixture engine{ { "C++" } };
};

TEST_F(Motion, ClassifiesPoints)
{
    // The carets stand at all positions that have the class.
    const std::pair<unsigned, std::string> cases[] = {
        { CLASS_WORD_START, "|ab, |cd\n|e_f" },
        { CLASS_WORD_END, "ab|, cd|\ne_f|" },
        { CLASS_PUNCTUATION_START, "ab|, |(cd| e|" },
        { CLASS_PUNCTUATION_END, "|ab,| (|cd |e" },
        { CLASS_SUB_WORD_START, "a|Bc x__|y |XML|Parser |UTF|8" },
        { CLASS_SUB_WORD_END, "a|Bc x|__y |XML|Parser |UTF|8" },
        { CLASS_LINE_START, "a\n|\n|b" },
        { CLASS_LINE_END, "a|\n|\nb" },
        { CLASS_EMPTY_LINE, "a\n|\nb" },
        { CLASS_INSIDE_WORD, "a|b|c d.e" },
    };
    for (const auto& [bit, expected] : cases)
    {
        view_fixture f(expected);
        marked_text found{ f.buffer->str(), {} };
        for (int64_t pos = 0; pos <= f.buffer->size(); ++pos)
            if (classifyPoint(f.view, pos) & bit)
                found.selection.add({ pos, pos });
        EXPECT_EQ(found.str(), expected) << bit;
    }
}

TEST_F(Motion, FindsTheEndsOfLongLines)
{
    view_fixture f(std::string(500, 'a') + "\n" + std::string(500, 'b') + "\n" + std::string(500, 'c'));
    for (int64_t pos = 0; pos <= f.buffer->size(); ++pos)
        ASSERT_EQ(expandPointToHardLine(f.view, pos), SelectionRegion(pos / 501 * 501, pos / 501 * 501 + 500)) << pos;
}

TEST_F(Motion, GoesSideways)
{
    const Operation word = with(shiftSelectionRegionsByWords, true, false);
    const Operation bracket = with(shiftSelectionRegionsToBrackets, false, false);
    expectEdits(
        {
            { "|a|b|", { right }, "a|b|" },
            { "a«bc»d", { right }, "abc|d" },
            { "a«bc»d", { left }, "a|bcd" },
            { "a|b", { with(shiftSelectionRegions, false, true) }, "»a«b" },
            { "a|bcde", { fold(1, 4), right }, "abcd|e" },
            { "abcde|", { fold(1, 2), fold(2, 4), left, left }, "ab|cde" },
            { "f|oo.bar\nx", { word, word, word }, "foo.bar|\nx" },
            { "|a b c d", { fold(1, 5), word, word }, "a b c| d" },
            { "foo bar|", { with(shiftSelectionRegionsByWords, false, true) }, "foo »bar«" },
            { "|ab, c", { with(shiftSelectionRegionsByWordEnds, true, false) }, "ab|, c" },
            { "|fooBar_baz", { with(shiftSelectionRegionsBySubWords, true, false) }, "foo|Bar_baz" },
            { "foo|Bar_baz", { with(shiftSelectionRegionsBySubWordEnds, true, false) }, "fooBar|_baz" },
            { "|a\nb\n\nc", { with(shiftSelectionRegionsByStops, true, false, CLASS_EMPTY_LINE) }, "a\nb\n|\nc" },
            { "a|b", { with(shiftSelectionRegionsByStops, true, false, 0u) }, "ab|" },
            { "|a.b;c",
              { with(shiftSelectionRegionsByStopsWithSeparators, true, false, CLASS_WORD_END, L";") },
              "a.b|;c" },
            { "a|\nbc\nd|e", { with(shiftSelectionRegionsByLineBoundaries, true, false) }, "a\nbc|\nde|" },
            { "ab\n|c\nd|e", { with(shiftSelectionRegionsByLineBoundaries, false, false) }, "|ab\nc\n|de" },
            { "a|b|c", { with(shiftSelectionRegionsToEof, true) }, "a«bc»" },
            { "a|b|c", { with(shiftSelectionRegionsToBof, false) }, "|abc" },
            { "x\n  a|b", { home }, "x\n  |ab" },
            { "x\n  a|b", { home, home }, "x\n|  ab" },
            { "x\n  a|b", { home, home, home }, "x\n  |ab" },
            { "  a\nb\nc|", { fold(3, 7), home }, "  |a\nb\nc" },
            { "f|(a, b);", { bracket }, "f(a, b)|;" },
            { "f|(a, b);", { bracket, bracket }, "f|(a, b);" },
            { "f(a|, b);", { bracket }, "f(a, b|);" },
            { "f(a|, b);", { bracket, bracket }, "f(|a, b);" },
            { "f(a|, b);", { with(shiftSelectionRegionsToBrackets, false, true) }, "f(a, b)|;" },
            { "a|b", { bracket }, "a|b" },
        },
        cOptions);
}

TEST_F(Motion, KnowsWrappedRows)
{
    view_fixture f("a|aa bbb ccc ddd eee fff ggg hhh iii jjj\nx", "{'word_wrap': true}");
    f.resize(150, 100);
    run(f, { end });
    const int64_t rowEnd = caret(f);
    EXPECT_GT(rowEnd, 4);
    EXPECT_LE(rowEnd, 16);
    run(f, { home });
    EXPECT_EQ(caret(f), 0) << "the end of a row belongs to that row";
    run(f, { end, end });
    EXPECT_EQ(caret(f), 39);
    run(f, { home });
    EXPECT_GT(caret(f), rowEnd);
    run(f, { home });
    EXPECT_EQ(caret(f), 0);
    run(f, { down });
    EXPECT_EQ(f.view->pointToView(caret(f), 0).y, 10);
}

// An offset at a soft wrap is the end of one row and the start of the next. Rows of source code begin a tab further in.
TEST_F(Motion, GoesThroughTheStartsOfWrappedRows)
{
    for (const char* syntax : { "Packages/Text/Plain text.tmLanguage", "Packages/C++/C.tmLanguage" })
    {
        view_fixture f("\tf(aa|, bb, cc, dd, ee, ff, gg, hh);\nx",
                       std::string("{'word_wrap': true, 'syntax': '") + syntax + "'}");
        f.resize(130, 30);
        for (double row = 0; row <= f.view->pointToView(f.buffer->size()).y; row += 10)
        {
            const SelectionRegion at = f.view->selectionSet().front();
            EXPECT_EQ(f.view->pointToView(at.b, at.xpos).y, row) << syntax;
            EXPECT_LE(row + 10, f.view->translation().y + 30) << "the caret is out of sight";
            run(f, { down });
        }
    }
}

TEST_F(Motion, GoesUpAndDown)
{
    const Operation extendDown = with(shiftSelectionRegionsVertically, true, true, false);
    const Operation addBelow = with(addSelectionRegionsVertically, true);
    const Operation blockCaret = [](View view) { view->overwrite = true; };
    expectEdits({
        { "abc|d\nx\nabcd", { down }, "abcd\nx|\nabcd" },
        { "abc|d\nx\nabcd", { down, down }, "abcd\nx\nabc|d" },
        { "abc|d\nxy\nabcd", { down, left, down }, "abcd\nxy\na|bcd" },
        { "|a\nabcd", { end, down }, "a\nabcd|" },
        { "a|b\nc", { up }, "a|b\nc" },
        { "a|b\nc", { with(shiftSelectionRegionsVertically, false, false, true) }, "|ab\nc" },
        { "ab\nc|de", { extendDown }, "ab\nc«de»" },
        { "abcd\na«bc»d\nabcd", { down }, "abcd\nabcd\nabc|d" },
        { "abcd\na«bc»d\nabcd", { up }, "a|bcd\nabcd\nabcd" },
        { "«ab»cd\nabcd\nabcd", { blockCaret, extendDown, extendDown }, "«abcd\nabcd\nab»cd" },
        { "ab|c\nx\nabc\nabc", { addBelow, addBelow, addBelow }, "ab|c\nx|\nab|c\nab|c" },
    });
    // Where text does not fill its row, too.
    expectEdits({ { "ab\nc|d", { addBelow, down }, "ab\nc|d" }, { "a|b\ncd", { up }, "a|b\ncd" } },
                "{'line_padding_top': 3}");

    view_fixture f("a|b\nc");
    EXPECT_FALSE(canShiftSelectionRegionsVertically(f.view, false, false));
    EXPECT_TRUE(canShiftSelectionRegionsVertically(f.view, false, true));
    EXPECT_TRUE(canShiftSelectionRegionsVertically(f.view, true, false));
}

// Many carets share the questions about where they stand.
TEST_F(Motion, MovesEachOfManyCaretsAsIfAlone)
{
    static const std::string parts[] = { "1,2,3,4,5,6,7,8,9,", "word ", "\t", "\n", "\n\t", "a_word_without_an_end" };
    random_input random;
    do
    {
        std::string text;
        for (size_t count = random.below(400); count > 0; --count)
            text += random.pick(parts);
        view_fixture f(text, "{'word_wrap': true}");
        f.resize(double(60 + random.below(300)), 100);
        f.view->overwrite = random.one_in(4);

        const auto somewhere = [&] { return int64_t(random.below(text.size() + 1)); };
        const std::vector<SelectionRegion> folds = { { somewhere(), somewhere() }, { somewhere(), somewhere() } };
        SelectionSet regions;
        for (size_t count = random.below(60) + 1; count > 0; --count)
        {
            const int64_t pos = somewhere(), anchor = random.one_in(3) ? (19 * pos + somewhere()) / 20 : pos;
            regions.add({ anchor, pos, random.one_in(2) ? double(random.below(400)) : SelectionRegion::noXpos });
        }

        const bool forward = random.one_in(2), extend = random.one_in(3), toLimit = random.one_in(3);
        const Operation motions[] = {
            with(shiftSelectionRegionsVertically, forward, extend, toLimit),
            with(shiftSelectionRegionsToBeginningOfVirtualLine, extend),
            with(shiftSelectionRegionsToEndOfVirtualLine, extend),
        };
        const Operation& move = random.pick(motions);
        const bool folded = random.one_in(2);
        const auto moved = [&](const SelectionSet& from) {
            if (folded)
                f.view->fold(folds); // showing a caret has unfolded what hid it
            f.view->mutableSelectionSet() = from;
            move(f.view);
            return f.view->selectionSet();
        };
        SelectionSet expected;
        for (const SelectionRegion region : regions)
            expected.add(moved(SelectionSet(region)).front());
        const SelectionSet& together = moved(regions);
        ASSERT_EQ(together, expected) << text;
        ASSERT_TRUE(std::ranges::equal(together, expected, {}, &SelectionRegion::xpos, &SelectionRegion::xpos)) << text;
    } while (random.has_time());
}

TEST_F(Motion, TurnsPages)
{
    view_fixture f(rowsOfDigits(24));
    select(f, { 43 });
    const std::pair<int64_t, double> stops[] = { { 243, 100 }, { 443, 150 }, { 480, 150 } };
    for (const auto& [pos, y] : stops)
    {
        EXPECT_TRUE(shiftSelectionRegionsByPages(f.view, true, false));
        EXPECT_EQ(caret(f), pos);
        EXPECT_EQ(f.view->translation().y, y);
    }
    EXPECT_FALSE(shiftSelectionRegionsByPages(f.view, true, false));
}

TEST_F(Motion, ScrollsAndKeepsTheCaretInSight)
{
    view_fixture f("012|" + rowsOfDigits(100).substr(3));
    scrollView(f.view, -2.5, 0, false, true);
    EXPECT_EQ(f.view->translation().y, 25);
    EXPECT_EQ(caret(f), 3 * 20 + 3);
    scrollView(f.view, -3, 0, true, true);
    EXPECT_EQ(caret(f), 33 * 20 + 3);
    scrollView(f.view, 1000, 0, false, true);
    EXPECT_EQ(f.view->translation().y, 0);
    EXPECT_EQ(caret(f), 9 * 20 + 3);

    view_fixture padded(rowsOfDigits(100), "{'line_padding_top': 3}");
    scrollView(padded.view, -1, 0, false, true);
    EXPECT_EQ(caret(padded), 20);
    scrollView(padded.view, -10, 0, false, true);
    scrollView(padded.view, 10, 0, false, true);
    EXPECT_EQ(caret(padded), 7 * 20);

    f.resize(400, 4); // lower than a row
    scrollView(f.view, 0.5, 0, false, true);
    EXPECT_EQ(caret(f), 3);
}

TEST_F(Motion, ShowsPoints)
{
    view_fixture f(rowsOfDigits(100), "{'scroll_past_end': false}");
    f.resize(100, 100);
    const struct
    {
        Operation show;
        point expected; // from (0, 200)
    } cases[] = {
        { with(translateViewToShowPoint, 25 * 20, true), { 0, 200 } },
        { with(translateViewToShowPoint, 30 * 20, false), { 0, 210 } },
        { with(translateViewToShowPoint, 10 * 20, false), { 0, 100 } },
        { with(translateViewToShowPoint, 10 * 20, true), { 0, 55 } },
        { with(translateViewToShowPoint, 50 * 20, true), { 0, 455 } },
        { with(translateViewToShowPoint, 25 * 20 + 9, true), { 20, 200 } },
        { with(translateViewToShowPoint, 99999, true), { 0, 910 } },
        { with(translateViewToShowPointAtCenter, 21 * 20), { 0, 165 } },
        { with(translateViewToShowPointAtTop, 25 * 20), { 0, 250 } },
        { with(translateViewToShowRegion, SelectionRegion(60 * 20, 5 * 20), false), { 0, 50 } },
    };
    for (const auto& c : cases)
    {
        f.view->setTranslation({ 0, 200 }, false);
        c.show(f.view);
        EXPECT_EQ(f.view->translation(), c.expected) << &c - cases;
    }

    for (const int64_t below_or_beside : { 50 * 20, 25 * 20 + 15 })
    {
        f.view->setTranslation({ 0, 200 }, false);
        translateViewToShowPoint(f.view, below_or_beside, false);
        EXPECT_TRUE(isInSight(f.view, { below_or_beside, below_or_beside })) << below_or_beside;
    }

    f.view->fold({ 30, 90 });
    translateViewToShowPoint(f.view, 90, false);
    EXPECT_EQ(f.view->foldedRegions().size(), 1);
    translateViewToShowPoint(f.view, 50, false);
    EXPECT_TRUE(f.view->foldedRegions().empty());
}

TEST_F(Motion, LeavesNoSelectionInsideAFold)
{
    expectEdits({
        { "abc|def", { fold(2, 5) }, "ab|cdef" },
        { "abc|def", { fold(2, 5), type(L"x") }, "abx|cdef" },
        { "a«bcd»ef", { fold(2, 5) }, "a«b»cdef" },
        { "abc»def«", { fold(2, 5) }, "abcde»f«" },
        { "abc«d»ef", { fold(2, 5) }, "ab|cdef" },
        { "ab«cde»f", { fold(2, 5) }, "ab«cde»f" },
        { "abc«d»e«f»gh|i", { fold(2, 5), fold(5, 8) }, "ab|cde|fgh|i" },
    });

    view_fixture f("|abcdefghi");
    f.view->fold({ { 1, 3 }, { 3, 5 }, { 6, 8 } });
    select(f, { 0, 2, 3, 7 });
    translateViewToShowSelection(f.view, false);
    EXPECT_EQ(f.view->foldedRegions(), SelectionSet({ 3, 5 })) << "though one caret was in sight";
}

TEST_F(Motion, ShowsTheNearestCaretUnlessOneIsInSight)
{
    view_fixture f(rowsOfDigits(100));
    f.resize(100, 100);
    const auto shown = [&](std::initializer_list<int64_t> carets) {
        f.view->setTranslation({ 0, 200 }, false);
        select(f, carets);
        translateViewToShowSelection(f.view, false);
        return f.view->translation();
    };
    EXPECT_EQ(shown({ 0, 22 * 20 + 15, 25 * 20, 90 * 20 }), (point{ 0, 200 }));
    EXPECT_EQ(shown({ 0, 15 * 20, 50 * 20, 90 * 20 }), (point{ 0, 150 }));
    EXPECT_EQ(shown({ 0, 5 * 20, 33 * 20, 90 * 20 }), (point{ 0, 240 }));
    EXPECT_EQ(shown({ 15 * 20, 19 * 20 + 19, 21 * 20 + 19 }), (point{ 0, 150 }));
    EXPECT_EQ(shown({}), (point{ 0, 200 }));
}

} // namespace
