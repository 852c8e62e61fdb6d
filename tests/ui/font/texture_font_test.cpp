#include "ui/font/texture_font.h"

#include "tests/support/log_capture.h"
#include "tests/support/picture.h"
#include "ui/font/font_descriptor.h"
#include "ui/font/mini_texture_font.h"

#include <gmock/gmock.h>

namespace
{

// The platform font is the descriptor's.
template <class Font>
struct owned : font_descriptor, Font
{
    explicit owned(float size = 13, const char* face = "Monospace", bool italic = false)
        : Font((start_main_loop(), set_face(face), set_size(size), set_italic(italic), px_font()))
    {}
};

using test_font = owned<texture_font>;

// The largest difference in the green channel, which sub-pixel smoothing shifts least.
int worst_difference(const picture& a, const picture& b)
{
    int worst = 0;
    const recti area = a.difference(b);
    for (int y = area.y1; y < area.y2; y++)
        for (int x = area.x1; x < area.x2; x++)
            worst = std::max(worst, std::abs(uint8_t(a.at(x, y) >> 8) - uint8_t(b.at(x, y) >> 8)));
    return worst;
}

} // namespace

TEST(Gamma, TablesAndBlending)
{
    const gamma_table to_linear = make_gamma_table(2), from_linear = make_gamma_table(0.5);
    EXPECT_EQ(to_linear[128], 64);
    EXPECT_EQ(from_linear[64], 128);

    const struct
    {
        uint32_t below, coverage;
        color ink;
        uint32_t expected;
    } cases[] = {
        { 0x12010203, 0xFF000000, opaque_white, 0x12010203 }, // too dark to survive a conversion
        { 0xFF000000, 0xFFFF4000, opaque_white, 0xFFFF8000 }, // channel by channel, in linear light
        { 0x80FFFFFF, 0xFFFFFFFF, { 0, 64, 255, 0 }, 0x800080FF },
    };
    for (const auto& c : cases)
    {
        uint32_t pixel = c.below;
        alpha3_bitblit(&pixel, 1, 0, 0, &c.coverage, 1, 0, 0, 1, 1, c.ink, { to_linear.data(), from_linear.data() });
        EXPECT_EQ(pixel, c.expected) << std::hex << c.below;
    }
}

TEST(Gamma, CalibrationIsLogged)
{
    const test_font first;
    const log_capture log;
    calc_gamma();
    EXPECT_THAT(log.text(), testing::MatchesRegex("using gamma: [12](\\.[0-9])? \\(err: [0-9.]+\\)\n"));
}

TEST(TextureFont, LooksLikeThePlatformsText)
{
    const struct
    {
        const char *face, *text;
        float size;
        bool italic;
        double x, scale;
    } cases[] = {
        { "Monospace", "g", 13, false, 20, 1 },    { "Monospace", "g", 13, false, 20.5, 1 },
        { "Monospace", "é", 13, false, 20.25, 2 }, { "Monospace", "漢", 13, false, 20, 2 },
        { "Serif", "f", 40, true, 20, 1 },  // reaches left of its cell
        { "Sans", "W", 200, false, 20, 2 }, // more than 255 pixels
        { "Sans", "‱", 13, false, 20, 1 },  // wider than a line is high
    };
    for (const auto& c : cases)
    {
        test_font font(c.size, c.face, c.italic);
        const picture ours(260, 260, c.scale), platform(260, 260, c.scale);
        font.draw_string(ours.context, c.x, 3, opaque_white, c.text, false);
        platform.context->draw_text(font.px_font(), { c.x, 3 }, opaque_white, c.text);
        EXPECT_FALSE(ours.ink().empty()) << c.text;
        EXPECT_LE(worst_difference(ours, platform), 4) << c.text << " at " << c.x;
    }
}

TEST(TextureFont, Measures)
{
    test_font font;
    const auto platform = [&](const char* text) { return px_measure_string(font.px_font(), text); };
    EXPECT_EQ(font.measure_string(""), 0);
    EXPECT_EQ(font.measure_string("aé漢"), platform("a") + platform("é") + platform("漢"));
    EXPECT_EQ(font.measure_glyph(1), platform("SOH") + 3);
    EXPECT_EQ(font.measure_glyph('\n'), platform(" "));
    EXPECT_EQ(font.measure_glyph(0xD800), platform("?"));
    EXPECT_EQ(font.measure_string("\xFF"), platform("?"));
    EXPECT_EQ(font.measure_glyph(0xFFFFFFFF), platform("\uFFFD"));
}

TEST(TextureFont, ShowsSpacesAndControlCharacters)
{
    test_font font;
    const picture dot(40, 30), box(40, 30);
    font.draw_string(dot.context, 0, 0, opaque_white, " \n", false);
    EXPECT_EQ(dot.ink(), recti());
    EXPECT_EQ(font.draw_glyph(dot.context, 0, 0, opaque_white, ' '), 8);
    EXPECT_EQ(dot.ink(), (recti{ 3, font.line_height / 2 - 1, 5, font.line_height / 2 + 1 }));

    font.draw_glyph(box.context, 4, 0, opaque_white, 1);
    const recti ink = box.ink();
    EXPECT_GT(ink.width(), 20);
    EXPECT_EQ(box.rows()[ink.y1].substr(ink.x1, ink.width()), '.' + std::string(ink.width() - 2, '#') + '.');
}

TEST(TextureFont, AnAccentLiesOverTheLetterBeforeIt)
{
    test_font font;
    const picture plain(40, 30), accented(40, 30);
    font.draw_string(plain.context, 10, 0, opaque_white, "ex", false);
    font.draw_string(accented.context, 10, 0, opaque_white, "e\u0301x", false);
    const recti accent = accented.difference(plain);
    EXPECT_FALSE(accent.empty());
    EXPECT_EQ(intersect(accent, { 10, 0, 19, plain.ink().y1 + 1 }), accent);
}

TEST(TextureFont, WhatOnlyChangesALetterTakesNoRoom)
{
    test_font font;
    const std::pair<std::string, std::string> cases[] = {
        { "\u2714", "\uFE0F" }, // the sign to be shown as a picture
        { "\u05D0", "\u05B8" }, { "\u0628", "\u064E" }, { "\u0E01", "\u0E34" }, { "\u0915", "\u0941" },
    };
    for (const auto& [letter, mark] : cases)
        EXPECT_EQ(font.measure_string(letter + mark), font.measure_string(letter)) << letter + mark;

    const picture plain(40, 30), selected(40, 30);
    font.draw_string(plain.context, 10, 0, opaque_white, "\u2714", false);
    font.draw_string(selected.context, 10, 0, opaque_white, "\u2714\uFE0F", false);
    EXPECT_EQ(selected.difference(plain), recti());
}

TEST(TextureFont, BothFontsKeepToTheClipAndFollowTheTranslation)
{
    test_font font;
    owned<mini_texture_font> mini;
    for (const double scale : { 1, 2 })
    {
        const auto draw = [&](const picture& target, double x, double y) {
            font.draw_string(target.context, x, y, opaque_white, "MWMWMWMWMW", true);
            mini.draw_string(target.context, x + 12.5, y + 6, { 255, 0, 0, 255 }, std::string(80, 'M'));
        };
        const picture whole(60, 20, scale), pieces(60, 20, scale);
        draw(whole, -3, -2);
        for (const rect clip : { rect{ 0, 0, 17, 5 }, rect{ 17, 0, 99, 5 }, rect{ -9, 5, 99, 99 } })
        {
            pieces.context->push_state();
            pieces.context->restrict_clip_rect(clip);
            pieces.context->translate(-5e9, -7);
            draw(pieces, 5e9 - 3, 5);
            for (const double far : { -1e12, 1e12 })
            {
                draw(pieces, far, 5);
                draw(pieces, 5e9, far);
            }
            pieces.context->pop_state();
        }
        EXPECT_FALSE(whole.ink().empty());
        EXPECT_EQ(pieces.difference(whole), recti()) << scale;
    }
}

TEST(MiniTextureFont, SqueezesALineIntoTwoPoints)
{
    owned<mini_texture_font> font;
    for (const int scale : { 1, 2 })
    {
        const picture target(20, 8, scale);
        font.draw_string(target.context, 0, 3, opaque_white, "  \n██");
        const float advance = font.create_glyph_data(' ', 2 * scale).advance;
        const recti ink = target.ink();
        EXPECT_EQ(ink.y1, 3 * scale);
        EXPECT_EQ(ink.height(), 2 * scale);
        EXPECT_EQ(ink.x1, int(2 * advance));
    }
}

TEST(MiniTextureFont, TakesTheRoomOfReducedText)
{
    owned<mini_texture_font> font;
    const std::wstring text(40, L'█');
    const double width = px_measure_string(font.px_font(), "█") * double(text.size());
    for (const int scale : { 1, 2 })
    {
        const picture target(100, 2, scale);
        font.draw_code_points(target.context, {}, opaque_white, text, 0.1);
        EXPECT_NEAR(target.ink().x2, width / 10 * scale, 2) << scale;
    }
}

TEST(MiniTextureFont, SharesCoverageBetweenTwoPixels)
{
    owned<mini_texture_font> font;
    const mini_glyph glyph = font.create_glyph_data('M', 2);
    ASSERT_EQ(glyph.width, 1);
    const int coverage = glyph.pixels[0], first = coverage * 3 / 4;
    ASSERT_GT(coverage, 50);

    const picture target(20, 2);
    font.draw_string(target.context, 10.25, 0, { 0, 0, 255, 0 }, "M");
    EXPECT_EQ(target.at(10, 0), first * 255 >> 8);
    EXPECT_EQ(target.at(11, 0), (coverage - first) * 255 >> 8);
}

TEST(MiniTextureFont, CutsAGlyphThatIsLargerThanItsScratchTexture)
{
    owned<mini_texture_font> font(300);
    EXPECT_FLOAT_EQ(font.create_glyph_data('M', 4).advance, 128 * 4 / std::floor(px_font_line_height(font.px_font())));
}
