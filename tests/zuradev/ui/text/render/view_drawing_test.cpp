// What a view draws, stroke by stroke.

#include "tests/support/main_loop.h"
#include "tests/support/view_fixture.h"
#include "tests/zuradev/ui/text/render/mock_canvas.h"
#include "zuradev/ui/text/render/token_renderer.h"

#include <gmock/gmock.h>

using testing::ElementsAre;
using testing::IsEmpty;

namespace
{

using Strokes = std::vector<std::string>;

constexpr fcolor red = { 1, 0, 0, 1 }, green = { 0, 1, 0, 1 }, blue = { 0, 0, 1, 1 }, white = { 1, 1, 1, 1 };

// No two things have the same colour.
constexpr const char* scheme = R"(<plist version="1.0"><dict><key>settings</key><array>
<dict><key>settings</key><dict>
  <key>background</key><string>#000000</string> <key>foreground</key><string>#FFFFFF</string>
  <key>selection</key><string>#111111</string> <key>selectionBorder</key><string>#222222</string>
  <key>selectionForeground</key><string>#00000000</string>
  <key>inactiveSelection</key><string>#333333</string> <key>lineHighlight</key><string>#444444</string>
  <key>highlight</key><string>#555555</string> <key>findHighlight</key><string>#666666</string>
  <key>findHighlightForeground</key><string>#660000</string>
  <key>guide</key><string>#777777</string> <key>activeGuide</key><string>#888888</string>
  <key>stackGuide</key><string>#999999</string> <key>gutterForeground</key><string>#AAAAAA</string>
  <key>bracketsForeground</key><string>#BBBBBB</string> <key>bracketsOptions</key><string>underline foreground</string>
  <key>bracketContentsForeground</key><string>#CCCCCC</string> <key>bracketContentsOptions</key><string>underline</string>
  <key>tagsForeground</key><string>#DDDDDD</string> <key>tagsOptions</key><string>stippled_underline</string>
</dict></dict>
<dict><key>scope</key><string>keyword</string><key>settings</key><dict>
  <key>foreground</key><string>#00FF00</string> <key>fontStyle</key><string>bold</string></dict></dict>
<dict><key>scope</key><string>comment</string><key>settings</key><dict>
  <key>background</key><string>#0000FF</string> <key>fontStyle</key><string>italic</string></dict></dict>
</array></dict></plist>)";

constexpr const char* grammar = R"(<plist version="1.0"><dict>
<key>name</key><string>Test</string> <key>scopeName</key><string>text.test</string> <key>patterns</key><array>
<dict><key>name</key><string>keyword</string> <key>match</key><string>\bif\b</string></dict>
<dict><key>name</key><string>comment</string> <key>begin</key><string>#</string> <key>end</key><string>\n</string></dict>
<dict><key>name</key><string>meta.tag</string> <key>match</key><string>(&lt;/?)(\w+)(&gt;)</string>
  <key>captures</key><dict>
    <key>1</key><dict><key>name</key><string>punctuation.definition.tag.begin</string></dict>
    <key>2</key><dict><key>name</key><string>entity.name.tag</string></dict>
    <key>3</key><dict><key>name</key><string>punctuation.definition.tag.end</string></dict></dict></dict>
</array></dict></plist>)";

std::string repeated(const std::string& text, int times)
{
    std::string result;
    while (times-- > 0)
        result += text;
    return result;
}

class ViewDrawing : public testing::Test
{
protected:
    ViewDrawing()
    {
        engine.write("User/Test.tmTheme", scheme);
        f.set("{'color_scheme': 'Packages/User/Test.tmTheme', 'syntax': '" + engine.add_grammar("Test", grammar) +
              "'}");
    }

    // Through a twin of the fixture's view, whose fonts are the mock's.
    SP<TextBufferView> twin()
    {
        const SP<TextBufferView> view = f.buffer->addView(&canvas);
        view->useSelectionFrom(f.view);
        view->options(f.view->options());
        view->wrapWidth(f.view->wrapWidth());
        view->viewport = f.view->viewport;
        view->overwrite = f.view->overwrite;
        view->findResult = f.view->findResult;

        const interval2d area = view->viewArea();
        canvas.clip = clip.value_or(rect{ area.x0, 0, area.x1, area.y1 - area.y0 });
        canvas.strokes.clear();
        return view;
    }

    const MockCanvas& draw(bool focused = true)
    {
        twin()->draw(&canvas, focused, {});
        return canvas;
    }

    const MockCanvas& draw(const char* marked)
    {
        f.reset(marked);
        return draw();
    }

    const MockCanvas& drawGutter()
    {
        highlights.clear();
        twin()->drawGutter(&canvas, f.view->viewArea(), true, true, highlights);
        return canvas;
    }

    AuxSelection& mark(const char* name, SelectionRegion region, const char* scope, uint32_t flags)
    {
        return f.view->selection()->auxSelection(
                   name) = { SelectionSet(region), scope ? f.buffer->intern(scope) : Interned(), {}, flags };
    }

    const ViewStyle& style() const { return f.view->style(); }

    MockCanvas canvas;
    engine_fixture engine{ { "Theme - Default", "Language - English" } };
    view_fixture f;
    std::optional<rect> clip;
    std::vector<interval2d> highlights;
};

} // namespace

TEST_F(ViewDrawing, TextTakesTheStylesOfItsScopes)
{
    f.set("{'line_padding_top': 2, 'line_padding_bottom': 3, 'rulers': [8]}");
    draw("if\tx\n#\ny");
    EXPECT_THAT(canvas.drawn("text", green), ElementsAre("0,2 if(b)"));
    EXPECT_THAT(canvas.drawn("text", white), ElementsAre("40,2 x", "0,17 #(i)", "0,32 y"));
    EXPECT_THAT(canvas.drawn("quad", blue), ElementsAre("0,15 10,29", "10,15 400,29"));
    EXPECT_THAT(canvas.drawn("line"), ElementsAre("80,0 80,100"));

    f.set("{'draw_debug': true}");
    EXPECT_THAT(draw().drawn("text", green), IsEmpty());
}

TEST_F(ViewDrawing, AVariantKeepsToTheWidthsOfTheLayout)
{
    EXPECT_THAT(draw("#€a").drawn("text"), testing::IsSupersetOf({ "10,0 €(i)", "20,0 a(i)" }));
}

TEST_F(ViewDrawing, ABackgroundGoesOnAcrossAWrap)
{
    f.set("{'word_wrap': true}");
    f.resize(100, 100);
    EXPECT_THAT(draw("  #aaaa bbbbb").drawn("quad", blue), testing::IsSupersetOf({ "80,0 100,9", "0,10 20,19" }));
}

TEST_F(ViewDrawing, WhiteSpaceShowsWhereItIsAskedFor)
{
    const std::pair<std::string, Strokes> cases[] = {
        { "none", {} },
        { "selection", { "41,5 79,5" } },
        { "all", { "1,5 39,5", "41,5 79,5", "41,5 79,5" } },
    };
    for (const auto& [setting, marks] : cases)
    {
        f.set("{'draw_white_space': '" + setting + "'}");
        EXPECT_EQ(draw("\t«\t »").drawn("line", fcolor{ 1, 1, 1, 0.35f }), marks) << setting;
        EXPECT_EQ(canvas.drawn("text").back().ends_with("(s)"), setting != "none") << setting;
    }
}

TEST_F(ViewDrawing, MisspellingsAreUnderlinedOrRedInTheMinimap)
{
    f.set("{'spell_check': true}");
    EXPECT_THAT(draw("“qzxv” word").drawn("outline", red), ElementsAre("10,8 48,10"));
    EXPECT_THAT(canvas.drawn("text", red), IsEmpty());

    f.view->viewport.zoomLevel = 30;
    EXPECT_THAT(draw().drawn("text", red), ElementsAre("0,0 “qzxv” "));
    EXPECT_THAT(canvas.drawn("line", red), ElementsAre("10,10 50,10"));
}

TEST_F(ViewDrawing, TheSelectionFollowsFocusAndSearch)
{
    EXPECT_THAT(draw("a|b").drawn("outline"), IsEmpty());

    EXPECT_THAT(draw("i«f\nab»c").drawn("outline", style().selectionBorder), ElementsAre("-1,0 30,20"));
    EXPECT_THAT(canvas.drawn("text", green), ElementsAre("0,0 if(b)", "10,0 f(b)"));
    EXPECT_THAT(draw(false).drawn("outline", style().inactiveSelectionStyle.background), ElementsAre("-1,0 30,20"));

    f.view->findResult = true;
    EXPECT_THAT(draw().drawn("text", style().findHighlightStyle.foreground), ElementsAre("10,0 f", "0,10 ab"));

    f.view->findResult = false;
    f.resize(400, 5000);
    EXPECT_THAT(draw().drawn("outline"), ElementsAre("-1,0 30,20")) << "on a tall screen too";
    f.view->viewport.zoomLevel = 10;
    EXPECT_THAT(draw().drawn("quad", style().selectionStyle.background), ElementsAre("10,0 30,9", "0,10 20,19"));
    EXPECT_THAT(canvas.drawn("outline"), IsEmpty());
}

TEST_F(ViewDrawing, NamedRegionsFollowTheirFlags)
{
    const fcolor highlight = style().highlightStyle.background;
    const struct
    {
        const char* scope;
        uint32_t flags;
        float zoom;
        std::optional<fcolor> fill;
        bool outlined;
    } cases[] = {
        { "keyword", 0, 1, green, true }, // no background of its own
        { "comment", 0, 1, blue, true },
        { "keyword", AuxSelection::DrawOutlined, 1, {}, true },
        { "keyword", AuxSelection::DrawOutlined, 5, green, false },
        { "keyword", AuxSelection::HideOnMinimap, 1, green, true },
        { "keyword", AuxSelection::HideOnMinimap, 5, {}, false },
        { "keyword", AuxSelection::Hidden, 1, {}, false },
        { "", 0, 1, {}, false },
        { "", AuxSelection::UseHighlightStyle, 1, highlight, true },
        { nullptr, AuxSelection::UseHighlightStyle, 1, {}, false },
    };
    f.reset("abcd");
    for (const auto& c : cases)
    {
        SCOPED_TRACE(&c - cases);
        mark("marks", { 1, 3 }, c.scope, c.flags);
        f.view->viewport.zoomLevel = c.zoom;
        EXPECT_EQ(draw().drawn("outline"), c.outlined ? Strokes{ "9,0 30,10" } : Strokes());
        const char* const filling = c.zoom == 1 ? "rect" : "quad"; // the minimap has no shapes
        EXPECT_EQ(c.fill ? !canvas.drawn(filling, *c.fill).empty() : canvas.drawn(filling).empty(), true);
    }
}

TEST_F(ViewDrawing, EmptyRegionsGetMarkers)
{
    const std::tuple<SelectionRegion, uint32_t, Strokes> cases[] = {
        { { 1, 1 }, 0, {} },
        { { 1, 1 }, AuxSelection::DrawEmpty, { "10,0 10,10", "9,0 9,10" } },
        { { 2, 2 }, AuxSelection::DrawEmptyAsOverwrite, { "20,10 30,10", "20,11 30,11" } },
        { { 0, 1 }, AuxSelection::DrawEmpty, {} },
        { { 0, 1 }, AuxSelection::DrawEmpty | AuxSelection::MarkAll, { "10,0 10,10", "9,0 9,10" } },
    };
    f.reset("ab");
    for (const auto& [region, flags, lines] : cases)
    {
        mark("marks", region, "keyword", flags);
        EXPECT_EQ(draw().drawn("line", green), lines) << region << flags;
    }
}

TEST_F(ViewDrawing, TheSelectedWordIsMarkedElsewhere)
{
    const auto matches = [&] { return draw().drawn("outline", style().highlightStyle.background); };
    f.reset("«foo» foobar foo");
    EXPECT_THAT(matches(), ElementsAre("-1,0 30,10", "109,0 140,10"));

    f.view->mutableSelectionSet().add({ 5, 5 });
    EXPECT_EQ(matches().size(), 2);

    f.view->selection()->auxSelection("find");
    EXPECT_THAT(matches(), IsEmpty());
    f.view->selection()->eraseAuxSelection("find");

    f.reset("f«oo» oo");
    EXPECT_THAT(matches(), IsEmpty());
}

TEST_F(ViewDrawing, BracketsAndTagsAreMarkedAtALoneCaret)
{
    const Strokes pair = { "10,10 20,10", "50,10 60,10" };
    const struct
    {
        const char *text, *contents;
        Strokes beside, between;
    } cases[] = {
        { "f(|abc)", "false", pair, {} }, { "f(abc)|", "true", pair, {} }, { "f(a|bc)", "false", {}, {} },
        { "f(a|bc)", "true", {}, pair },  { "f(|a|bc)", "true", {}, {} },  { "f(«a»bc)", "true", {}, {} },
    };
    for (const auto& c : cases)
    {
        f.set(std::string("{'match_brackets_content': ") + c.contents + "}");
        EXPECT_EQ(draw(c.text).drawn("line", style().bracketsOptions.colour), c.beside) << c.text;
        EXPECT_EQ(canvas.drawn("text", style().bracketsOptions.colour).size(), c.beside.size()) << c.text;
        EXPECT_EQ(canvas.drawn("line", style().bracketContentsOptions.colour), c.between) << c.text;
    }

    EXPECT_THAT(draw("<a|b>x</ab>").drawn("dots"), ElementsAre("10,10 30,10", "70,10 90,10"));
    EXPECT_THAT(draw(false).drawn("dots"), IsEmpty());
    EXPECT_THAT(draw("<ab>x|y</ab>").drawn("dots"), IsEmpty());
}

TEST_F(ViewDrawing, GuidesRunThroughBlankLinesAndShowTheCaretsBlock)
{
    f.set("{'indent_guide_options': ['draw_normal']}");
    EXPECT_THAT(draw("a\n\t\tb\n\n\t\tc\n\n").drawn("dots", style().guide),
                ElementsAre("0,12 0,20", "40,12 40,20", "0,20 0,30", "40,20 40,30", "0,30 0,40", "40,30 40,40"));

    f.set("{'indent_guide_options': ['draw_active', 'solid']}");
    EXPECT_THAT(draw("a\n\t\tb|\n\tc\n\t\td\ne\n\tf").drawn("line", style().activeGuide), ElementsAre("40,12 40,20"));
    EXPECT_THAT(canvas.drawn("line", style().stackGuide),
                ElementsAre("0,12 0,20", "40,12 40,20", "0,20 0,30", "0,30 0,40"));
    EXPECT_THAT(draw(false).drawn("line"), IsEmpty());

    // The line that gives the blank ones their depth lies far below the view.
    f.set("{'indent_guide_options': ['draw_normal']}");
    f.reset("a" + std::string(3000, '\n') + "\tb");
    EXPECT_THAT(draw().drawn("dots"), testing::Contains("0,90 0,100"));
}

TEST_F(ViewDrawing, TheGutterNumbersLinesAndMarksCarets)
{
    f.reset(repeated("\n", 8));
    EXPECT_EQ(f.view->gutterWidth(false), 16);
    f.reset("a|\n«b\n»c\nd\ne\nf\n\n\n\n");
    f.view->fold({ 7, 11 });
    EXPECT_EQ(f.view->gutterWidth(true), 39);
    EXPECT_THAT(drawGutter().drawn("text", style().gutterForeground),
                ElementsAre("26,0 1", "26,10 2", "26,20 3", "26,30 4", "26,40 7", "26,50 8", "26,60 9", "16,70 10"));
    EXPECT_THAT(canvas.drawn("quad", style().lineHighlight), ElementsAre("0,0 55,9", "0,20 51,29"));
    EXPECT_THAT(highlights, ElementsAre(interval2d{ 55, 0, 400, 9 }));

    f.view->overwrite = true;
    f.set("{'highlight_line': false, 'fold_buttons': false}");
    EXPECT_THAT(drawGutter().drawn("quad"), ElementsAre("0,0 39,9", "0,10 39,19"));
    EXPECT_THAT(highlights, IsEmpty());

    f.reset(repeated("\n", 8));
    EXPECT_EQ(f.view->gutterWidth(true), 29);
    f.reset("");
    EXPECT_THAT(drawGutter().drawn("text"), ElementsAre("16,0 1"));
    EXPECT_THAT(canvas.drawn("quad"), ElementsAre("0,0 29,9"));
}

TEST_F(ViewDrawing, ACaretBehindAFoldMarksTheRowThatShowsIt)
{
    for (const char* marked : { "a\nb\nc\nd|\ne", "a\nb\nc\nd|", "a\nb|\nc\nd|\n" })
    {
        f.reset(marked);
        f.view->fold({ 3, 6 });
        EXPECT_THAT(drawGutter().drawn("quad", style().lineHighlight), ElementsAre("0,10 45,19")) << marked;
        EXPECT_THAT(highlights, ElementsAre(interval2d{ 45, 10, 400, 19 })) << marked;
    }
}

TEST_F(ViewDrawing, ImagesShowOnceTheyAreLoaded)
{
    f.reset("a\nb\nc\nd");
    f.view->fold({ 5, 7 });
    // Images are kept for the process, so this is one that no other test has loaded.
    mark("first", { 1, 3 }, "keyword", AuxSelection::Hidden).icon = f.buffer->intern("dirty");
    mark("second", { 2, 2 }, "", 0).icon = f.buffer->intern("dirty");
    mark("behind the fold", { 7, 7 }, "", 0).icon = f.buffer->intern("dirty");

    const SP<TextBufferView> view = twin();
    drain_main_queue();
    int repaints = 0;
    view->addSettingsChangedCallback(this, [&] { repaints++; });
    view->drawGutter(&canvas, view->viewArea(), true, true, highlights);
    view->draw(&canvas, true, {});
    drain_main_queue();
    EXPECT_GT(repaints, 0);

    EXPECT_THAT(drawGutter().drawn("image", green), ElementsAre("0,0 16,16"));
    EXPECT_THAT(canvas.drawn("image", white), ElementsAre("0,10 16,26", "0,20 16,36"));
    EXPECT_THAT(draw().drawn("image"), ElementsAre("12,18 28,34"));
}

TEST_F(ViewDrawing, FoldButtonsStandAboveIndentedBlocks)
{
    const struct
    {
        const char* text;
        SelectionRegion fold;
        std::vector<FoldCandidate> expected;
    } cases[] = {
        { "a\n\tb\n\tc\nd", {}, { { 0, 2, false } } },
        { "a\n\n\tb\nd", {}, { { 0, 2, false } } }, // a blank line belongs to the block below
        { "a\n\tb\nd", {}, {} },                    // one line is no block
        { "a\n\tb\n\n\t", {}, {} },
        { "a\n\tb\n\t\tc\n\t\td\ne", {}, { { 0, 2, false }, { 10, 5, false } } },
        { "x\na\n\tb\n\tc\n\td\n\te\nf", { 3, 9 }, { { 10, 2, true } } }, // one button for a line
        { "x\nabc", { 2, 5 }, { { 10, 2, true } } },
        { "\ta\n\tb\n\tc\n\td", { 0, 4 }, { { 0, 0, true } } }, // the second line goes on in the row of the first
    };
    for (const auto& c : cases)
    {
        f.reset(c.text);
        f.view->fold(c.fold);
        std::vector<FoldCandidate> found;
        f.view->extractFoldCandidateLocations(&found);
        EXPECT_EQ(found, c.expected) << c.text;
    }
}

TEST_F(ViewDrawing, TheLastRowHasItsFoldButtonToo)
{
    constexpr int blocks = 500;
    f.reset(repeated("a\n\tb\n\n\tc\n", blocks));
    f.resize(400, 10);
    for (int i = 0; i < blocks; i++)
    {
        f.view->setTranslation({ 0, i * 40.0 }, false);
        std::vector<FoldCandidate> found;
        f.view->extractFoldCandidateLocations(&found);
        ASSERT_THAT(found, testing::Contains(FoldCandidate{ i * 40.0, i * 9 + 2, false }));
    }
}

TEST_F(ViewDrawing, AFrameCostsWhatIsInTheClip)
{
    const auto strokesAround = [&](const char* unit, point where) {
        f.reset(repeated(unit, 20'000));
        SelectionSet& matches = mark("marks", {}, "keyword", AuxSelection::DrawEmpty | AuxSelection::MarkAll).regions;
        matches.clear();
        for (int64_t at = 0; at < f.buffer->size(); at += 3)
            matches.unsafeAdd({ at, at + 1 });
        f.view->setTranslation(where, false);
        return draw().drawn("line").size() / 2;
    };
    // Regions are looked at a token buffer at a time.
    EXPECT_THAT(strokesAround("ab\n", { 0, 100'000 }), testing::AllOf(testing::Ge(10), testing::Le(1000)));
    EXPECT_THAT(strokesAround("ab ", { 300'000, 0 }), testing::AllOf(testing::Ge(10), testing::Le(2000)));
    EXPECT_LT(canvas.drawn("text").size(), 100);

    f.resize(400, 1000);
    clip = rect{ 0, 500, 400, 510 };
    strokesAround("ab\n", {});
    EXPECT_THAT(canvas.drawn("text", white),
                testing::AllOf(testing::Contains("0,500 ab"), testing::SizeIs(testing::Le(7))));
    EXPECT_LE(drawGutter().drawn("text").size(), 7);
}
