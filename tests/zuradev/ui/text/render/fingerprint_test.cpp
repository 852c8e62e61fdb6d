#include "zuradev/ui/text/layout/unicode_font.h"
#include "zuradev/ui/text/render/fingerprint_canvas.h"
#include "zuradev/ui/text/render/px_canvas.h"

#include <gtest/gtest.h>

namespace
{

// All that is in a picture of 100 by 200.
struct Scene
{
    Fingerprint fingerprint() const
    {
        px_canvas real;
        FingerprintCanvas canvas(&real, { 0, 0, 100, 200 }, 0);
        canvas.dependOn(background);
        if (!markInFront)
            canvas.drawRect({ 0, 50, 30, 60 }, mark);
        canvas.drawText(*font, { x, 50 }, text, ink, drawSpaces);
        if (markInFront)
            canvas.drawRect({ 0, 50, 30, 60 }, mark);
        canvas.drawLine({ 5, 0 }, { 5, lineEnd }, mark);
        return canvas.finish();
    }

    static inline const NullFont regular, bold;

    const UnicodeFont* font = &regular;
    std::wstring text = L"a b";
    double x = 0;
    color ink = opaque_white;
    bool drawSpaces = false;
    fcolor background = { 0, 0, 0, 1 };
    fcolor mark = { 1, 0, 0, 1 };
    bool markInFront = false;
    double lineEnd = 150;
};

TEST(Fingerprint, ChangesWhereThePictureDoes)
{
    constexpr double slack = 12;
    const struct
    {
        const char* name;
        Scene scene;
        double top, bottom;
    } cases[] = {
        { "font", { .font = &Scene::bold }, 46, 64 }, // with ink that overhangs
        { "text", { .text = L"b a" }, 46, 64 },
        { "place", { .x = 0.25 }, 46, 64 },
        { "ink", { .ink = { 255, 255, 254, 255 } }, 46, 64 },
        { "spaces", { .drawSpaces = true }, 46, 64 },
        { "order", { .markInFront = true }, 50, 60 },
        { "length", { .lineEnd = 170 }, 150, 170 },
        { "colour", { .mark = { 0, 1, 0, 1 } }, 0, 150 },
        { "background", { .background = { 1, 1, 1, 1 } }, 0, 200 },
    };
    const Fingerprint before = Scene().fingerprint();
    EXPECT_TRUE(Scene().fingerprint().changesSince(before).empty());
    for (const auto& c : cases)
    {
        const std::vector<rect> changes = c.scene.fingerprint().changesSince(before);
        ASSERT_EQ(changes.size(), 1) << c.name;
        EXPECT_NEAR(changes[0].y1, c.top - slack / 2, slack / 2) << c.name;
        EXPECT_NEAR(changes[0].y2, c.bottom + slack / 2, slack / 2) << c.name;
    }
}

} // namespace
