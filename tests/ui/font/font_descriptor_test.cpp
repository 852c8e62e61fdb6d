#include "ui/font/font_descriptor.h"

#include "tests/support/value_literal.h"
#include "ui/control/meta_class.h"

#include <gtest/gtest.h>

TEST(FontDescriptor, PropertiesChooseThePlatformFont)
{
    // One after the other, on the same descriptor.
    const struct
    {
        const char* property;
        value wanted;
        const char* face;
        float size;
        uint32_t flags;
    } steps[] = {
        { "face", 12, "Lucida Grande", 11, 0 }, // no string
        { "size", 13, "Lucida Grande", 13, 0 },
        { "bold", true, "Lucida Grande", 13, px_font_bold },
        { "italic", true, "Lucida Grande", 13, px_font_bold | px_font_italic },
        { "bold", false, "Lucida Grande", 13, px_font_italic },
        { "face", "Serif", "Serif", 13, px_font_italic },
        { "size", 9.5, "Serif", 9.5, px_font_italic },
    };
    font_descriptor font;
    for (const auto& step : steps)
    {
        font_descriptor::class_get_class()->set_property(&font, step.property, step.wanted);
        px_font_t* expected = px_create_font(step.face, step.size, step.flags);
        EXPECT_EQ(font.px_font(), expected) << step.property;

        font_descriptor copy;
        copy.px_font();
        copy = font_descriptor(font);
        EXPECT_EQ(copy.px_font(), expected);
        px_destroy_font(expected);
    }
}
