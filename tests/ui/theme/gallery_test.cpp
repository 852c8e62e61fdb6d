// To look at the gallery, name a folder in CORVANE_SCREENSHOTS.
#include "tests/ui/theme/gallery.h"

#include "tests/support/control_window.h"
#include "tests/support/loaded_theme.h"
#include "tests/support/log_capture.h"
#include "ui/theme/states.h"

namespace
{

struct palette
{
    const char* name;
    color chrome, page, card, line;
};

constexpr palette night{ "night", { 19, 22, 30, 255 }, { 27, 31, 39, 255 }, { 33, 38, 51, 255 }, { 40, 45, 59, 255 } };
constexpr palette day{ "day", { 240, 238, 232, 255 }, { 251, 250, 246, 255 }, opaque_white, { 220, 217, 207, 255 } };

// Where cairo resamples a texture, as for a thumb between two pixels, its rounding depends on where the clip starts.
bool look_alike(color a, color b)
{
    return std::max({ std::abs(a.r - b.r), std::abs(a.g - b.g), std::abs(a.b - b.b) }) <= 1;
}

// The first pixel that differs, for each of the first rows that do.
std::string differences(const screen_picture& a, const screen_picture& b)
{
    if (a == b)
        return {};
    std::ostringstream text;
    for (int y = 0; y < a.height() && text.tellp() < 1000; y++)
        for (int x = 0; x < a.width(); x++)
            if (!look_alike(a.at(x, y), b.at(x, y)))
            {
                text << vector2i{ x, y } << ' ' << a.at(x, y) << b.at(x, y) << "; ";
                break;
            }
    return text.str();
}

class Gallery : public desktop_test, public testing::WithParamInterface<int>
{
protected:
    // The offset counts from the right or the bottom where it is negative.
    color seen(const screen_picture& picture, const control* c, point offset) const
    {
        const rect area = c->window_space_bounds();
        return picture.at(int((offset.x < 0 ? area.x2 : area.x1) + offset.x) * GetParam(),
                          int((offset.y < 0 ? area.y2 : area.y1) + offset.y) * GetParam());
    }

    void expect_colors(gallery& shown, const screen_picture& picture, const palette& colors) const
    {
        const struct
        {
            const char* theme_class;
            point offset;
            color expected;
        } spots[] = {
            { "sidebar_container", { 2, 2 }, colors.chrome },
            { "sidebar_container", { -1, 2 }, colors.line },
            { "sidebar_container", { -12, -2 }, colors.chrome }, // the track of its scroll bar
            { "tabset_control", { -2, -1 }, colors.line },
            { "pane_container_control", { 2, -30 }, colors.page },
            { "pane_container_control", { -2, -2 }, colors.page }, // the corner between its bars
            { "panel_control", { 2, -2 }, colors.page },
            { "button_control", { 12, 5 }, colors.card },
            { "overlay_control", { 27, 200 }, colors.card },
            { "status_bar", { 2, -2 }, colors.chrome },
            { "popup_control", { 2, -3 }, night.card },
            { "tool_tip_control", { 2, 2 }, night.card },
        };
        for (const auto& spot : spots)
            EXPECT_EQ(seen(picture, shown.find(spot.theme_class), spot.offset), spot.expected) << spot.theme_class;

        // The sheen runs from teal to violet.
        for (const char* current : { "tree_row", "tab_control", "quick_panel_row", "mini_quick_panel_row" })
        {
            const control* c = shown.find(current, state_selected);
            const color left = seen(picture, c, { 12, 4 }), right = seen(picture, c, { -12, 4 });
            EXPECT_TRUE(left.g > right.g + 4 && left.r + 4 < right.r) << current << left << right;
        }
    }
};

TEST_P(Gallery, ShowsEveryControlInBothSchemes)
{
    const scoped_scale scale(GetParam());
    const package_fixture packages({ "Theme - Default" });
    const log_capture log;
    const auto look = load_theme(packages);
    const auto shown = make_sp<gallery>();
    control_window window(shown, gallery::size, look.get());
    shown->show_states();

    for (const palette& colors : { night, day })
    {
        SCOPED_TRACE(colors.name);
        shown->set_background(colors.page);
        ASSERT_TRUE(window.finish_animations());
        const screen_picture picture = window.picture();
        picture.save(std::string("gallery_") + colors.name + "_" + std::to_string(GetParam()));
        expect_colors(*shown, picture, colors);
        EXPECT_EQ(differences(picture, window.repainted_picture()), "");
    }

    // The pointer leaves no traces.
    const screen_picture before = window.picture();
    for (point spot : { point{ 100, 90 }, point{ 400, 20 }, point{ 900, 280 }, point{ 1000, 630 }, point{ 900, 520 } })
    {
        window.move_mouse(spot);
        ASSERT_TRUE(window.finish_animations());
        EXPECT_EQ(differences(window.picture(), before).empty(), spot.y == 520) << spot;
    }

    using testing::AnyOf, testing::StartsWith;
    EXPECT_THAT(log.lines(),
                testing::Each(AnyOf(StartsWith("found 1 files"), "theme loaded", StartsWith("using gamma"))));
}

INSTANTIATE_TEST_SUITE_P(AtScale, Gallery, testing::Values(1, 2));

} // namespace
