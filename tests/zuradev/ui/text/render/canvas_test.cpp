#include "tests/support/picture.h"
#include "zuradev/ui/text/render/px_canvas.h"
#include "zuradev/ui/text/render/px_unicode_font.h"
#include "zuradev/ui/text/render/selection_shape.h"

#include <gtest/gtest.h>

namespace
{

using Rows = std::vector<std::string>;

constexpr fcolor white = { 1, 1, 1, 1 }, blue = { 0, 0, 1, 1 };

// White is "#" and blue "o". The size is that of the rows, in device pixels.
void expectDrawing(const Rows& expected, const std::function<void(px_canvas&)>& draw, int dpi = 1, float scale = 1)
{
    const picture target(int(expected[0].size()) / dpi, int(expected.size()) / dpi, dpi);
    px_canvas canvas;
    const px_canvas::Loan loan(&canvas, target.context, scale);
    draw(canvas);
    EXPECT_EQ(target.rows({ { 0xFFFFFF, '#' }, { 0x0000FF, 'o' } }), expected);
}

void drawShape(Canvas& canvas, std::initializer_list<SelectionRecord> runs, double advance, bool outline, bool fill)
{
    SelectionShape shape(&canvas, advance, { blue, white, outline, fill });
    for (const SelectionRecord& run : runs)
        shape.addRun(run.y, run.x0, run.x1);
    shape.drawSelectionShape();
    shape.flushSelectionOutline();
}

} // namespace

TEST(Canvas, QuadsIncludeTheirCornersUnlessScaled)
{
    expectDrawing({ ".#..", "..oo" }, [](Canvas& c) {
        c.drawQuad({ 1, 0, 1, 0 }, white);
        c.drawRect({ 2, 1, 4, 2 }, blue);
    });
    const auto halved = [](Canvas& c) {
        const point corners[] = { { 0, 0 }, { 6, 0 } };
        c.drawQuad({ 2, 0, 2, 0 }, white);
        c.drawQuad({ 4, 2, 6, 4 }, blue);
        c.drawLine(corners[0], corners[1], white);
        c.drawStippledLine(corners[0], corners[1], white);
        c.drawPolyLine(corners, 2, white);
    };
    expectDrawing({ "....", "..o." }, halved, 1, 0.5);
}

TEST(Canvas, LinesLieOnWholePixels)
{
    expectDrawing({ "..#o.", "..#o.", "####." }, [](Canvas& c) {
        c.drawLine({ 2.3, 0 }, { 2.3, 2 }, white);
        c.drawLine({ 2.6, 2 }, { 2.6, 0 }, blue);
        c.drawLine({ -1e10, 2 }, { 4, 2 }, white);
    });
}

TEST(Canvas, StipplesSitOnEvenPixels)
{
    expectDrawing({ "o...#.#.#...", "............", "o..........." }, [](Canvas& c) {
        c.drawStippledLine({ 3, 0 }, { 10, 0 }, white);
        c.drawStippledLine({ 10, 1 }, { 3, 1 }, white);
        c.drawStippledLine({ 3, 0 }, { 9, 2 }, white);
        c.drawStippledLine({ 0, -1e10 }, { 0, 1e10 }, blue);
    });
    expectDrawing(
        { "..#.#...", "..#.#..." },
        [](Canvas& c) {
            c.drawStippledLine({ 1, 0 }, { 3, 0 }, white);
        },
        2);
}

TEST(Canvas, PolyLinesSkipOtherSlopesAndTheirLastPoint)
{
    expectDrawing({ "###...", "...#..", "......", "......", "...###" }, [](px_canvas& c) {
        const point points[] = { { -1e10, 0 }, { 1, 0 }, { 3, 2 }, { 4, 4 }, { 1, 4 } };
        c.context->translate(1, 0);
        c.drawPolyLine(points, 5, white);
        c.drawPolyLine(points + 2, 1, white);
    });
}

TEST(Canvas, KeepsOneFontForEachRequest)
{
    start_main_loop();
    px_canvas canvas;
    UnicodeFont* font = canvas.loadFont(L"Monospace", 12, 0);
    EXPECT_EQ(canvas.loadFont(L"Monospace", 12, 0), font);
    EXPECT_NE(canvas.loadFont(L"Monospace", 12.5, 0), font);
    EXPECT_EQ(font->stringWidth(L"i漢"), font->emWidth() + font->calcCharWidth(L'漢'));
    EXPECT_EQ(canvas.loadFont(L"#Null", 99, 1)->stringWidth(L"i漢"), 20);
    UnicodeFont* missing = canvas.loadFont(L"No Such Face", 12, 0);
    EXPECT_EQ(missing->stringWidth(L"i"), missing->stringWidth(L"m"));
    UnicodeFont* proportional = canvas.loadFont(L"Lucida Grande", 12, 0);
    EXPECT_LT(proportional->stringWidth(L"i"), proportional->stringWidth(L"m"));

    const std::pair<const char*, uint32_t> options[] = {
        { "bold", 1 },
        { "italic", 2 },
        { "no_antialias", 4 },
        { "gray_antialias", 8 },
        { "subpixel_antialias", 16 },
        { "directwrite", 32 },
        { "no_round", 64 },
        { "Bold", 0 },
    };
    for (const auto& [word, flags] : options)
    {
        px_font_t* expected = px_create_font("Lucida Grande", 12, flags);
        UnicodeFont* loaded = canvas.loadFont(L"#System", 12, font_style_from_string(word));
        EXPECT_EQ(static_cast<px_unicode_font*>(loaded)->px_font(), expected) << word;
        px_destroy_font(expected);
    }
}

TEST(SelectionShape, IsOneFigureWithCutCorners)
{
    // clang-format off
    expectDrawing({ "......####.......",
                    ".....#oooo#......",
                    "....#oooooo#.....",
                    "....#oooooo#.....",
                    "....#oooooo#.....",
                    "...#oooooooo#....",
                    "..#oooooooooo##..",
                    ".#ooooooooooooo#.",
                    "#ooooooooooooooo#",
                    "#ooooooooooooooo#",
                    "#ooooooooooooooo#",
                    "#ooooooooooooooo#",
                    "#ooooooooooooooo#",
                    "#ooooooooooooooo#",
                    "#ooooooooooooooo#",
                    "#ooooooooooooooo#",
                    "#ooooooooooooooo#",
                    ".#ooooooooooooo#.",
                    "..#############..", },
                  [](Canvas& c) { drawShape(c, { { 0, 5, 8 }, { 0, 8, 11 }, { 6, 1, 16 }, { 12, 1, 16 } }, 6, true, true); });

    expectDrawing({ "..###..",
                    ".#...#.",
                    "#.....#",
                    "#.....#",
                    ".#...#.",
                    "..###..", },
                  [](Canvas& c) { drawShape(c, { { 0, 1, 6 } }, 5, true, false); });

    expectDrawing({ "....ooo.....",
                    "....ooo.....",
                    "..ooooooo...",
                    "..ooooooo...",
                    "ooooooooooo.",
                    "ooooooooooo.",
                    "ooooooooooo.",
                    "..ooooooo...",
                    "..ooooooo...",
                    "....ooo.....",
                    "....ooo.....",
                    "............", },
                  [](Canvas& c) { drawShape(c, { { 0, 1, 5 } }, 5, false, true); }, 2);
    // clang-format on
}
