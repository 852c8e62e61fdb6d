#include "tests/zuradev/ui/text/layout/layout_test.h"
#include "zuradev/ui/text/render/indent_guides.h"

using testing::ElementsAre;

namespace
{

class Positions : public LayoutTest
{
protected:
    // "  one " / "  two$" / "a[]d>" + "e$" / ""
    SP<TextLayout> sample()
    {
        setText(L"  one two\nab\ncd\te\n");
        return layOut(info(85, { { 11, 14 } }));
    }
};

} // namespace

TEST_F(Positions, OffsetsToPoints)
{
    const struct
    {
        int64_t offset;
        double xpos;
        point expected;
    } cases[] = {
        { -5, -1, { 0, 0 } },   { 3, -1, { 30, 0 } },   { 3, 0, { 30, 0 } },    { 6, -1, { 60, 0 } },
        { 6, 40, { 60, 0 } },   { 6, 39, { 20, 10 } },  { 7, -1, { 30, 10 } },  { 9, 0, { 50, 10 } },
        { 11, -1, { 10, 20 } }, { 12, -1, { 30, 20 } }, { 14, -1, { 30, 20 } }, { 16, -1, { 60, 20 } },
        { 18, -1, { 0, 30 } },  { 99, 5, { 0, 30 } },
    };
    SP<TextLayout> layout = sample();
    for (const auto& c : cases)
        EXPECT_EQ(layout->pointToView(c.offset, c.xpos), c.expected) << c.offset << " for " << c.xpos;
    EXPECT_EQ(layout->viewExtents(), (point{ 80, 40 }));
}

TEST_F(Positions, PointsToOffsets)
{
    const struct
    {
        point at;
        int64_t expected;
    } cases[] = {
        { { 30, -1 }, 0 },   { { -50, 5 }, 0 },  { { 35.9, 5 }, 3 },  { { 36, 5 }, 4 },     { { 500, 9.9 }, 6 },
        { { 500, 10 }, 9 },  { { 0, 15 }, 6 },   { { 20, 25 }, 11 },  { { 22, 25 }, 14 },   { { 55, 25 }, 16 },
        { { 500, 35 }, 18 }, { { 0, 500 }, 18 }, { { 1e300, 5 }, 6 }, { { -1e300, 5 }, 0 },
    };
    SP<TextLayout> layout = sample();
    for (const auto& c : cases)
        EXPECT_EQ(layout->viewToPoint(c.at), c.expected) << c.at;
}

TEST_F(Positions, ACaretAtTheStartOfAWrappedRowStandsBeforeItsText)
{
    storage->syntax(cSyntax);
    setText(L"  abcdefg hij");
    SP<TextLayout> layout = layOut(info(125));
    EXPECT_EQ(layout->pointToView(10, 0), (point{ 60, 10 })) << "code is indented by a tab more";
    EXPECT_EQ(layout->pointToView(10), (point{ 100, 0 }));
}

TEST_F(Positions, PaddingLiesAboveThePoint)
{
    LayoutInfo how = info();
    how.fontLayout.linePaddingTop = 3;
    how.fontLayout.linePaddingBottom = 2;
    SP<TextLayout> layout = layOut(how);
    EXPECT_EQ(layout->pointToView(0), (point{ 0, 3 }));
    EXPECT_EQ(layout->viewExtents(), (point{ 0, 15 }));
    EXPECT_EQ(layout->viewToPoint({ 5, 5 }), 0);

    setText(L"ab\ncd");
    EXPECT_EQ(layout->pointToView(4), (point{ 10, 18 }));

    how.fontLayout.linePaddingTop = -100;
    EXPECT_EQ(layOut(how)->viewExtents().y, 2) << "rows never run backwards";
}

TEST_F(Positions, AFoldMayHideManyBuffersAndTheEndsOfTheText)
{
    setText(repeated(L"word word\n", 1000));
    SP<TextLayout> layout = layOut(info(unwrapped, { { 0, 10000 } }));
    EXPECT_EQ(layout->viewExtents(), (point{ 20, 10 }));
    EXPECT_EQ(layout->pointToView(5002), (point{ 20, 0 }));
    EXPECT_EQ(layout->viewToPoint({ 5, 5 }), 0);
    EXPECT_EQ(layout->viewToPoint({ 50, 5 }), 10000);
    EXPECT_EQ(layout->visibleRegion({ 0, 0, 100, 100 }), SelectionRegion(0, 10000));
}

TEST_F(Positions, LayoutsInDifferentFontsComeAndGo)
{
    setText(repeated(L"word word\n", 1000));
    TestFont fonts[] = { TestFont(5), TestFont(7), TestFont(9) };
    std::vector<LayoutHandle> handles;
    auto widths = [&] {
        std::vector<double> all;
        for (const LayoutHandle& handle : handles)
            all.push_back(storage->layoutExtents(handle.id()).x);
        return all;
    };
    auto add = [&](TestFont& face) {
        LayoutInfo how = info();
        how.fontLayout.font = &face;
        handles.push_back(storage->addLayout(how));
    };

    std::ranges::for_each(fonts, add);
    EXPECT_THAT(widths(), ElementsAre(50, 70, 90));
    handles.erase(handles.begin());
    add(font);
    storage->insertCharacters(0, L"word ");
    EXPECT_THAT(widths(), ElementsAre(105, 135, 150));
    EXPECT_EQ(handles.back().id(), 2u);
}

TEST_F(Positions, OnlyWhatChangesIsLaidOutAgain)
{
    setText(repeated(L"word word\n", 2000) + repeated(L"long ", 20) + L"\n" + repeated(L"word word\n", 2000));
    LayoutInfo how = info(2000);
    const LayoutHandle handle = storage->addLayout(how);
    auto staleAfter = [&](auto change) {
        storage->updateLayout();
        change();
        storage->changeLayout(handle.id(), how);
        return countStaleNodes(handle.id());
    };
    EXPECT_GT(countStaleNodes(handle.id()), 20u) << "nothing is laid out before a question";
    EXPECT_EQ(staleAfter([&] { how.wrapWidth = 1500; }), 0u);
    EXPECT_EQ(staleAfter([&] { how.wrapWidth = 500; }), 1u);
    EXPECT_EQ(staleAfter([&] { how.wrapWidth = 3000; }), 1u);
    EXPECT_EQ(staleAfter([&] { how.folds = info(0, { { 3, 25 } }).folds; }), 1u);
    EXPECT_EQ(staleAfter([&] { storage->insertCharacters(30'500, L"x"); }), 1u);
}

TEST_F(Positions, WhatAReaderHasLaidOutAndWhatAnotherLayoutKnowsIsKept)
{
    readText(repeated(L"word 日本\n", 100'000) + repeated(L"long ", 20) + L"\n" + repeated(L"a word\n", 20'000),
             info());
    std::vector<LayoutHandle> handles;
    auto staleIn = [&](const LayoutInfo& how) {
        handles.push_back(storage->addLayout(how));
        return countStaleNodes(handles.back().id());
    };
    EXPECT_EQ(staleIn(info()), 0u);
    EXPECT_EQ(staleIn(info(500)), 1u);
    EXPECT_EQ(staleIn(info(unwrapped, { { 3, 25 } })), 1u);
    EXPECT_EQ(storage->layoutExtents(1), (point{ 490, 1'200'040 }));
}

TEST_F(Positions, ALongRowIsReadOnlyWhereItIsSeen)
{
    setText(L"first\n" + repeated(L"word ", 60'000) + L"\nlast");
    SP<TextLayout> layout = layOut(info());
    const interval2d area = { 1'500'000, 0, 1'500'400, 100 };

    EXPECT_LT(rendered(*layout, area).pieces.size(), 5 * TokenBuffer::capacity);
    EXPECT_EQ(layout->viewToPoint({ 1'500'020, 15 }), 150'008);
    EXPECT_EQ(layout->viewToPoint({ 9'000'000, 15 }), 300'006);

    Recorder selected;
    renderSelectionRegion(*layout, selected, area, { 10'006, 290'006 }, 0);
    EXPECT_LT(selected.pieces.size(), 5 * TokenBuffer::capacity);
    double reached = 100'000;
    for (const Recorder::Piece& piece : selected.pieces)
        ASSERT_EQ(piece.at.x, std::exchange(reached, piece.xEnd));
    EXPECT_EQ(reached, 2'900'000);

    Recorder gutter;
    visitNewLines(*layout, gutter, gutter, area);
    EXPECT_LT(gutter.pieces.size(), 3 * TokenBuffer::capacity);
    EXPECT_THAT(gutter.lines,
                ElementsAre(Recorder::Line{ 0, 10, 0, { 0, 6 } }, Recorder::Line{ 10, 20, 1, { 6, 300'007 } },
                            Recorder::Line{ 20, 30, 2, { 300'007, 300'011 } }));
}

TEST_F(Positions, NeighbouringBlocksDifferWhereverTheTextWasEdited)
{
    const std::wstring block = L"f\n\tx\n";
    setText(repeated(block, 1000));
    SP<TextLayout> layout = layOut(info());
    const auto numberOf = [&](int64_t index) {
        return indentationAt(*layout, index * std::ssize(block) + 3).counters[0];
    };
    numberOf(0);
    storage->insertCharacters(0, block);
    for (int64_t i = 0; i < 1000; ++i)
        ASSERT_NE(numberOf(i), numberOf(i + 1)) << i;
}

TEST_F(Positions, VisitorsGiveTokensTheirStyles)
{
    grammars.write("User/t.tmTheme",
                   "<plist><dict><key>settings</key><array><dict><key>scope</key><string>comment</string>"
                   "<key>settings</key><dict><key>fontStyle</key><string>bold</string></dict></dict>"
                   "</array></dict></plist>");
    storage->syntax(cSyntax);
    storage->styler(L"Packages/User/t.tmTheme");
    setText(L"a\nb\n");
    storage->insertCharacters(0, L"c/*");
    SP<TextLayout> layout = layOut(info());

    Recorder all = rendered(*layout);
    EXPECT_FALSE(all.styles.front()->bold);
    EXPECT_TRUE(all.styles.back()->bold) << "the comment is lexed as far as it is drawn";

    Recorder part;
    renderStyledSelectionRegion(*layout, part, everywhere, { 5, 6 }, 6);
    EXPECT_THAT(part.styles, ElementsAre(all.styles.back()));

    Recorder debug;
    debugRender(*layout, debug, everywhere, 0);
    EXPECT_NE(debug.styles[0]->foreground, debug.styles[1]->foreground);
    EXPECT_EQ(debug.styles[0], debug.styles[2]);
}

TEST_F(Positions, ACharacterIsFoundFarOutsideTheArea)
{
    setText(repeated(L"\tword\n", 1000));
    const int64_t first = storage->tokens().last()->calculateCharacterOffset();
    Recorder recorder;
    renderCharacter(*layOut(info()), recorder, { 0, 0, 100, 100 }, first);
    ASSERT_EQ(recorder.pieces.size(), 1u);
    EXPECT_EQ(recorder.pieces[0].text, storage->substr({ first, first + 1 }));
    EXPECT_EQ(recorder.pieces[0].at.y, double(first / 6 * 10));
}
