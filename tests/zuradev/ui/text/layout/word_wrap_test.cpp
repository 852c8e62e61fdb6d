#include "tests/zuradev/ui/text/layout/layout_test.h"

using WordWrap = LayoutTest;

TEST_F(WordWrap, PlacesPieces)
{
    const struct
    {
        const wchar_t* text;
        float width;
        std::vector<SelectionRegion> folds;
        const char* expected;
    } cases[] = {
        { L"one two three\n\nfour", unwrapped, {}, "one two three$/$/four" },
        { L"one two", 71, {}, "one two" },
        { L"one two", 70, {}, "one /two" }, // reaching the width is not fitting
        { L"  one two\nab cd", 80, {}, "  one /  two$/ab cd" },
        { L"\tone two", 100, {}, ">   one /    two" },
        { L"a abcdefghij", 55, {}, "a abc/defgh/ij" }, // too wide for any row
        { L"abc", 1, {}, "a/b/c" },
        { L"a\t\tb", unwrapped, {}, "a>  >   b" },
        { L"abcd\te", unwrapped, {}, "abcd>   e" },
        { L"abc de\tf", 55, {}, "abc /de> f" }, // the stops are those of the unwrapped line
        { L"a{\nb\n}c\nd", unwrapped, { { 2, 5 } }, "a{[]}c$/d" },
        { L"abcdefgh", unwrapped, { { 1, 3 }, { 3, 4 }, { 6, 8 } }, "a[][]ef[]" },
        { L"abcd", unwrapped, { { 2, 2 } }, "abcd" },
        { L"abc def", 55, { { 4, 6 } }, "abc /[]f" },
        { L"abc", 15, { { 0, 3 } }, "/[]" },
        { L"it is some one. I", 151, {}, "it is some /one. I" }, // no row begins with a full stop, or a blank
        { L"do it all (but) a", 151, {}, "do it all /(but) a" },
        { L"it (orr.n.a) c", 101, {}, "it (orr.n./a) c" }, // a word longer than half a row
    };
    for (const auto& c : cases)
    {
        setText(c.text);
        EXPECT_EQ(rendered(*layOut(info(c.width, c.folds))).picture(), c.expected);
    }
}

TEST_F(WordWrap, IndentsFurtherRows)
{
    const struct
    {
        const wchar_t* text;
        bool indentSubsequentLines;
        const char* expected;
    } cases[] = {
        { L"  abcdefg hij", true, "  abcdefg /      hij" },
        { L"  abcdefg hij", false, "  abcdefg /    hij" },
        { L"  // abcd hij", true, "  // abcd /  hij" }, // only code gets a tab more
        { L"  abcdefghijkl", true, "  abcdefghij/  kl" },
    };
    storage->syntax(cSyntax);
    for (const auto& c : cases)
    {
        setText(c.text);
        LayoutInfo how = info(125);
        how.indentSubsequentLines = c.indentSubsequentLines;
        EXPECT_EQ(rendered(*layOut(how)).picture(), c.expected);
    }
}

TEST_F(WordWrap, NumbersTheBlocksOfEachDepth)
{
    setText(L"a\n\t\t\tb\n  \n c d\n" + std::wstring(40, '\t') + L"e\n" + std::wstring(33, '\t') + L"f");
    Recorder recorder = rendered(*layOut(info()));
    EXPECT_EQ(recorder.indents, "0 3 3b 1 40 33 ");
    EXPECT_EQ(recorder.counters, (LevelCounters{ 0, 1, 1, 1 }));

    setText(L" one two");
    EXPECT_EQ(rendered(*layOut(info(60))).indents, "1 1 ") << "once more for the wrapped row";
}

TEST_F(WordWrap, FractionalWidthsKeepTheirLevelsAndStops)
{
    TestFont odd(7.8f);
    LayoutInfo how = info();
    how.fontLayout = { &odd, {}, 4 * 7.8f };
    for (size_t level = 1; level < 20; ++level)
    {
        setText(std::wstring(4 * level, ' ') + L"a");
        EXPECT_EQ(rendered(*layOut(how)).indents, std::to_string(level) + " ");
    }
    EXPECT_NEAR(info().fontLayout.charWidth(39.9995, '\t'), 40.0005, 1e-5);
}

TEST_F(WordWrap, ClipsToARegion)
{
    const struct
    {
        SelectionRegion region;
        const char* expected;
    } cases[] = {
        { { 1, 2 }, " n" },           { { 6, 2 }, "  e /tw" },
        { { 7, 11 }, "/   $/a[]" },   { { 10, 12 }, "//   d" }, // the marker belongs to the fold's first character
        { { 16, 20 }, "///  cde/f" }, { { 5, 5 }, "" },
    };
    setText(L"one two\nabcde\nabcdefg");
    SP<TextLayout> layout = layOut(info(55, { { 9, 11 } }));
    for (const auto& c : cases)
    {
        Recorder recorder;
        renderSelectionRegion(*layout, recorder, everywhere, c.region, 0);
        EXPECT_EQ(recorder.picture(), c.expected) << c.region;
    }
}
