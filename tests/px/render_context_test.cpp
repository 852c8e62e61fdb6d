#include "px/detail/texture_loader.h"
#include "px/font.h"
#include "px/pixels.h"
#include "px/render_context.h"
#include "tests/support/main_loop.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <numeric>
#include <set>

using testing::ElementsAre;

namespace
{

using lines = std::vector<std::string>;
using enum fill_mode::repeat_type;

constexpr color red{ 255, 0, 0, 255 }, green{ 0, 255, 0, 255 }, blue{ 0, 0, 255, 255 };

// Pixels as letters, so that small pictures can be written down. '?' is any other value.
const std::map<char, uint32_t> palette = {
    { '.', 0 }, { 'R', 0xFFFF0000 }, { 'G', 0xFF00FF00 }, { 'B', 0xFF0000FF }, { 'W', 0xFFFFFFFF }, { 'r', 0x80800000 },
};

// An image without alpha, which has nothing in that byte, as one from a file.
texture_image image_of(const lines& rows)
{
    image_buffer image = image_buffer::blank(uint32_t(rows[0].size()), uint32_t(rows.size()), false);
    for (uint32_t y = 0; y < image.height; y++)
        std::ranges::transform(rows[y], image.row(y), [](char c) { return palette.at(c) & 0xFFFFFF; });
    return texture_image(std::move(image));
}

unsigned texture_of(const lines& rows, const lines& double_resolution = {})
{
    start_main_loop();
    const unsigned id = px_create_texture(1, 1, false);
    texture_data* data = g_texture_loader->get_texture_data(id);
    data->slots[0] = image_of(rows);
    if (!double_resolution.empty())
        data->slots[1] = image_of(double_resolution);
    return id;
}

// A transparent texture to paint into; its size is in pixels.
class canvas
{
public:
    canvas(int width, int height, double scale = 1)
    {
        start_main_loop();
        texture = px_create_texture(width, height, true);
        context = px_render_to_texture(texture, scale);
        context->get_buffer(&buffer);
    }
    ~canvas()
    {
        px_destroy_render_context(context);
        px_release_texture(texture);
    }

    px_render_context* operator->() const { return context; }
    uint32_t at(int x, int y) const { return buffer.pixels[y * buffer.stride + x]; }

    lines picture() const
    {
        lines rows(buffer.height, std::string(buffer.width, '?'));
        for (int y = 0; y < buffer.height; y++)
            for (int x = 0; x < buffer.width; x++)
                for (const auto& [letter, pixel] : palette)
                    if (at(x, y) == pixel)
                        rows[y][x] = letter;
        return rows;
    }

    px_pixel_buffer buffer;

private:
    unsigned texture;
    px_render_context* context;
};

// What a text leaves on a canvas.
struct ink
{
    recti bounds{ INT_MAX, INT_MAX, 0, 0 };
    double centre_x = 0;
    std::set<uint32_t> alphas;
};

ink ink_of(const char* text, point position, uint32_t flags = 0, int scale = 1, float size = 20)
{
    canvas target(100 * scale, 50 * scale, scale);
    px_font_t* font = px_create_font("DejaVu Sans", size, flags);
    target->translate(10, 5);
    target->draw_text(font, position, red, text);
    px_destroy_font(font);

    ink found;
    double total = 0;
    for (int y = 0; y < target.buffer.height; y++)
        for (int x = 0; x < target.buffer.width; x++)
            if (const uint32_t alpha = target.at(x, y) >> 24)
            {
                found.bounds = encompass(encompass(found.bounds, { x, y }), { x + 1, y + 1 });
                found.alphas.insert(alpha);
                found.centre_x += x * alpha;
                total += alpha;
            }
    found.centre_x /= total;
    return found;
}

} // namespace

TEST(Pixels, BlocksOfEveryWidthTouchNothingElse)
{
    constexpr int stride = 43;
    std::vector<uint32_t> source(stride * 4);
    std::iota(source.begin(), source.end(), 1);
    for (int width = -1; width <= 40; width++)
    {
        std::vector<uint32_t> filled(stride * 4), copied(stride * 4);
        color_fill(filled.data(), stride, 3, 1, 7, width, 2);
        bitblt(copied.data(), stride, 3, 1, source.data(), stride - 1, 1, 2, width, 2);
        for (int y = 0; y < 4; y++)
            for (int x = 0; x < stride; x++)
            {
                const bool inside = recti{ 3, 1, 3 + width, 3 }.contains({ x, y });
                ASSERT_EQ(filled[y * stride + x], inside ? 7u : 0) << width;
                ASSERT_EQ(copied[y * stride + x], inside ? source[(y + 1) * (stride - 1) + x - 2] : 0) << width;
            }
    }
}

TEST(RenderContext, FillsRectanglesWithColours)
{
    const struct
    {
        rect area;
        color ink;
        double scale;
        lines expected;
    } cases[] = {
        { { 1, 0, 3, 1 }, blue, 1, { ".BB...", "......" } },
        { { 0.5, 0, 3, 1 }, red, 1, { "rRR...", "......" } },
        { { 1, 1, 3, 2 }, { 255, 0, 0, 128 }, 1, { "......", ".rr..." } },
        { { 1, 0, 2, 1 }, red, 2, { "..RR..", "..RR.." } },
        { { 2, 0, 4, 2 }, red, 1.5, { "...RRR", "...RRR" } },
        { { 2, 0, 6, 2 }, red, 2, { "....RR", "....RR" } }, // points beyond the pixels
        { { -1e12, 0.5, 1e12, 1e12 }, red, 1, { "rrrrrr", "RRRRRR" } },
        { { 3, 0, 1, 2 }, red, 1, { "......", "......" } },
        { { NAN, 0, 3, 2 }, red, 1, { "......", "......" } },
    };
    for (const auto& c : cases)
    {
        canvas target(6, 2, c.scale);
        target->draw_rect(c.area, c.ink);
        EXPECT_EQ(target.picture(), c.expected) << c.area << " at " << c.scale;
    }
}

TEST(RenderContext, PoppingRestoresTranslationAndClipForEveryWayOfPainting)
{
    canvas target(6, 3);
    target->pop_state();
    target->translate(1, 0);
    target->restrict_clip_rect({ 0, 0, 4, 9 });

    target->push_state();
    target->translate(1, 0);
    target->restrict_clip_rect({ 0, 0, 1, 3 });
    EXPECT_EQ(target->get_clip_rect(), (rect{ 2, 0, 3, 3 }));
    target->draw_line({ -9, 0.5 }, { 9, 0.5 }, green);
    target->restrict_clip_rect({ 2, 0, 4, 3 }); // nothing is left
    target->draw_line({ -9, 0.5 }, { 9, 0.5 }, red);
    target->pop_state();

    EXPECT_EQ(target->get_translation(), (point{ 1, 0 }));
    target->draw_line({ -9, 1.5 }, { 9, 1.5 }, blue);
    target->draw_rect({ -9, 2, 9, 3 }, red);
    EXPECT_THAT(target.picture(), ElementsAre("..G...", ".BBBB.", ".RRRR."));
}

TEST(RenderContext, BlendsOverPixelsThatWereWrittenDirectly)
{
    canvas target(1, 1);
    target.buffer.pixels[0] = palette.at('B');
    target->draw_rect({ 0, 0, 1, 1 }, color{ 255, 0, 0, 128 });
    EXPECT_EQ(target.at(0, 0), 0xFF80007F);
}

TEST(RenderContext, FillsRectanglesWithTextures)
{
    const unsigned single = texture_of({ "RG", "BW" });
    const unsigned both = texture_of({ "RR" }, { "RGBW", "WBGR" });
    const auto piece = [](unsigned texture, rect source) {
        fill_mode fill(texture, stretch);
        fill.source = source;
        return fill;
    };

    const struct
    {
        const char* what;
        rect area;
        fill_mode fill;
        double scale;
        lines expected;
    } cases[] = {
        { "copied", { 1, 0, 3, 2 }, { single, stretch }, 1, { ".RG...", ".BW..." } },
        { "copied and cut", { -1, -1, 1, 1 }, { single, stretch }, 1, { "W.....", "......" } },
        { "tinted", { 0, 0, 2, 2 }, { green, single, stretch }, 1, { "?G....", "?G...." } },
        { "translucent", { 0, 0, 2, 1 }, { { 255, 255, 255, 128 }, both, stretch }, 1, { "rr....", "......" } },
        { "tiled from the origin", { 1, 0, 6, 2 }, { single, tile }, 1, { ".GRGRG", ".WBWBW" } },
        { "one pixel stretched", { 1, 0, 5, 2 }, piece(single, { 1, 0, 2, 1 }), 1, { ".GGGG.", ".GGGG." } },
        { "a source beyond the image", { 0, 0, 4, 2 }, piece(single, { 1, 1, 5, 3 }), 1, { "W.....", "......" } },
        { "an empty source", { 0, 0, 4, 2 }, piece(single, {}), 1, { "......", "......" } },
        { "no such texture", { 0, 0, 4, 2 }, piece(9999, { 0, 0, 1, 1 }), 1, { "......", "......" } },
        { "dense", { 1, 0, 3, 1 }, { both, stretch }, 2, { "..RGBW", "..WBGR" } },
        { "a dense piece", { 0, 0, 1, 1 }, piece(both, { 1, 0, 2, 1 }), 2, { "BW....", "GR...." } },
        { "dense and tiled", { 0, 0, 3, 1 }, { both, tile }, 2, { "RGBWRG", "WBGRWB" } },
        { "enlarged for want of a dense one",
          { 1, 0, 2, 1 },
          piece(single, { 0, 1, 1, 2 }),
          2,
          { "..BB..", "..BB.." } },
        { "at scale 3", { 1, 0, 2, 1 }, piece(single, { 0, 0, 1, 1 }), 3, { "...RRR", "...RRR" } },
    };
    for (const auto& c : cases)
    {
        canvas target(6, 2, c.scale);
        target->draw_rect(c.area, c.fill);
        EXPECT_EQ(target.picture(), c.expected) << c.what;
    }
    px_release_texture(single);
    px_release_texture(both);
    EXPECT_EQ(px_render_to_texture(single, 1), nullptr);
}

TEST(RenderContext, TextStandsOneAscentBelowItsPosition)
{
    // The face has an ascent of 18.6 at this size, and its "H" is 14.6 high.
    const recti plain = ink_of("H", { 0, 0 }).bounds;
    EXPECT_EQ(plain.y2, 5 + 19);
    EXPECT_NEAR(plain.height(), 15, 1);
    EXPECT_NEAR(plain.x1, 12, 1);

    const recti dense = ink_of("H", { 0, 0 }, 0, 2).bounds;
    EXPECT_EQ(dense.y2, 2 * plain.y2);
    EXPECT_NEAR(dense.width(), 2 * plain.width(), 2);
}

TEST(RenderContext, TextMovesByFractionsOfAPixel)
{
    for (int scale : { 1, 2 })
    {
        const double start = ink_of("H", { 0, 0 }, 0, scale).centre_x;
        for (int sixths = 1; sixths <= 6; sixths++)
            EXPECT_NEAR(ink_of("H", { sixths / 6.0 / scale, 0 }, 0, scale).centre_x - start, sixths / 6.0, 0.08);
    }
}

TEST(RenderContext, TextWithoutAntialiasingHasNoShades)
{
    for (double x : { 0.0, 0.5 })
    {
        EXPECT_THAT(ink_of("Og", { x, 0 }, px_font_no_antialias).alphas, ElementsAre(255u)) << x;
        EXPECT_GT(ink_of("Og", { x, 0 }).alphas.size(), 10u) << x;
    }
}

TEST(RenderContext, AWordIsAsHighAsItsLetters)
{
    for (const float size : { 11, 12, 13, 15 })
        for (const char* word : { "Übe", "Überblick", "ÜÖÄ_der", "Österreich", "Übergabe" })
        {
            const std::string capital(word, 2);
            EXPECT_EQ(ink_of(word, {}, 0, 1, size).bounds.y1, ink_of(capital.c_str(), {}, 0, 1, size).bounds.y1)
                << word << size;
        }
}
