#include "ui/widgets/elide_path.h"

#include "tests/support/main_loop.h"
#include "ui/font/system_fonts.h"
#include "ui/font/texture_font.h"
#include "ui/font/texture_font_cache.h"

#include <gtest/gtest.h>

namespace
{

// In a font whose characters all have one width.
std::string elided(const std::string& text, int columns, position_record* matched)
{
    start_main_loop();
    px_font_t* const platform_font = get_system_monospace_font(0);
    texture_font* const font = find_texture_font(platform_font);
    px_destroy_font(platform_font);
    string_buffer cost;
    return elide_path(text, build_cost_string(text, &cost), font, font, columns * font->measure_glyph('x'), matched);
}

TEST(ElidePath, TakesFromTheFoldersFirst)
{
    const struct
    {
        std::string text;
        int columns;
        const char* expected;
    } cases[] = {
        { "source/main.c", 13, "source/main.c" },
        { "source/main.c", 10, "so…/main.c" },
        { "source/main.c", 0, "s…" },
        { "éléphant/é.c", 8, "élé…/é.c" },
        { std::string(100'000, 'd') + "/main.c", 10, "ddd…main.c" },
        { "", 0, "" },
    };
    for (const auto& c : cases)
    {
        position_record none;
        EXPECT_EQ(elided(c.text, c.columns, &none), c.expected);
    }
}

TEST(ElidePath, KeepsTrackOfMatchedCharacters)
{
    position_record matched;
    matched.set(0).set(7);
    EXPECT_EQ(elided("source/main.c", 10, &matched), "so…/main.c");
    EXPECT_EQ(matched, position_record().set(0).set(6));
}

} // namespace
