#include "px/font.h"

#include "px/detail/c_ptr.h"
#include "tests/support/fresh_process.h"
#include "tests/support/temp_dir.h"

#include <gtest/gtest.h>

#include <cmath>

namespace
{

using font_ptr = c_ptr<px_font_t, px_destroy_font>;

float width_of(const char* text, const char* face, float size, uint32_t flags = px_font_no_round)
{
    return px_measure_string(font_ptr(px_create_font(face, size, flags)).get(), text);
}

} // namespace

TEST(Font, EqualRequestsShareOneUntilTheLastIsDestroyed)
{
    font_ptr first(px_create_font("Menlo", 12, 0x110));
    const font_ptr second(px_create_font("Menlo", 12, 0x110));
    EXPECT_EQ(first, second);
    EXPECT_NE(font_ptr(px_create_font("Menlo", 12, 0x111)), second);
    EXPECT_NE(font_ptr(px_create_font("Menlo", 12.5, 0x110)), second);

    first.reset();
    EXPECT_EQ(px_font_attributes(second.get()), 0x110u);
}

TEST(Font, WidthsAreRoundedBySizeAndFlags)
{
    // Every glyph of this face is 0.602 of the size wide.
    const struct
    {
        float size;
        uint32_t flags;
        float width;
    } cases[] = {
        { 12, 0, 7 },
        { 16, 0, 10 },
        { 12, px_font_no_round, 7.225 },
        { 18, 0, 10.837 },
        { 17, px_font_no_antialias, 10 },                    // 10.23
        { 19, px_font_no_antialias | px_font_no_round, 12 }, // 11.44
        { 0, px_font_no_round, 6.623 },                      // the usual size
        { NAN, px_font_no_round, 6.623 },
    };
    for (const auto& c : cases)
        EXPECT_NEAR(width_of("m", "DejaVu Sans Mono", c.size, c.flags), c.width, 0.01) << c.size << ' ' << c.flags;
    EXPECT_EQ(width_of("0123456789", "DejaVu Sans Mono", 12, 0), 72) << "the sum is rounded, not each glyph";
}

TEST(Font, LineHeightIsAscentAndDescentEachRoundedUp)
{
    // 0.928 and 0.236 of the size, and no leading.
    EXPECT_EQ(px_font_line_height(font_ptr(px_create_font("DejaVu Sans", 13, 0)).get()), 13 + 4);
    EXPECT_EQ(px_font_line_height(font_ptr(px_create_font("DejaVu Sans", 20, 0)).get()), 19 + 5);
}

TEST(Font, FacesAndTheirSubstitutes)
{
    EXPECT_EQ(width_of("iii", "Menlo", 12), width_of("WWW", "Menlo", 12));
    EXPECT_EQ(width_of("Width", "Lucida Grande", 12), width_of("Width", "Sans", 12));
    EXPECT_GT(width_of("Width", "DejaVu Sans", 12, px_font_bold), width_of("Width", "DejaVu Sans", 12, 0));
    for (const char* missing : { "No Such Face", "", "\xFF" })
        EXPECT_GT(width_of("Width", missing, 12), 12) << missing;
    EXPECT_GT(width_of("Width", "Sans", 1e30f), 1000);
}

TEST(Font, ASystemWithoutAnyFontStillMeasures)
{
    in_fresh_process([] {
        const temp_dir folder;
        setenv("FONTCONFIG_FILE", folder.write("fonts.conf", "<fontconfig/>").c_str(), true);
        const font_ptr font(px_create_font("Sans", 12, 0));
        EXPECT_GT(px_font_line_height(font.get()), 0);
        EXPECT_GT(px_measure_string(font.get(), "text"), 0);
    });
}

TEST(Font, TextThatIsNoPlainLine)
{
    const auto width = [](const char* text) { return width_of(text, "DejaVu Sans", 12); };
    EXPECT_EQ(width(""), 0);
    EXPECT_EQ(width("\n"), 0);
    EXPECT_EQ(width("a\r\nb"), width("ab"));
    EXPECT_EQ(width("a\xFF"), width("a�"));
}
