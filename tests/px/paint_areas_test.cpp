#include "px/detail/paint_areas.h"

#include <gmock/gmock.h>

namespace
{

std::vector<recti> areas_for(const std::vector<recti>& dirty)
{
    std::vector<recti> areas;
    for (const recti& r : dirty)
        add_paint_area(&areas, r);
    return areas;
}

} // namespace

TEST(PaintAreas, JoinWhatIsNearAndKeepApartWhatIsNot)
{
    const recti line{ 0, 480, 1920, 496 }, status_bar{ 0, 1056, 1920, 1080 };
    const struct
    {
        std::vector<recti> dirty, expected;
    } cases[] = {
        { { line, { 0, 496, 1920, 512 }, { 5, 485, 10, 490 }, { 9, 9, 0, 0 } }, { { 0, 480, 1920, 512 } } },
        // A minimap comes cut in two by the line that crosses it.
        { { { 1800, 0, 1920, 480 }, line, { 1800, 496, 1920, 1056 }, status_bar },
          { { 1800, 0, 1920, 1056 }, line, status_bar } },
        { { line, status_bar, { 0, 0, 1920, 1080 } }, { { 0, 0, 1920, 1080 } } },
    };
    for (const auto& c : cases)
        EXPECT_THAT(areas_for(c.dirty), testing::UnorderedElementsAreArray(c.expected));
}

TEST(PaintAreas, StayFewAndLoseNothing)
{
    std::vector<recti> carets;
    for (int i = 0; i < 200; i++)
        carets.push_back({ i * 397 % 4000, i * 100, i * 397 % 4000 + 2, i * 100 + 16 });
    const std::vector<recti> areas = areas_for(carets);
    EXPECT_LE(areas.size(), max_paint_areas);
    for (const recti& caret : carets)
        EXPECT_TRUE(std::ranges::any_of(areas, [&](recti area) { return intersect(area, caret) == caret; })) << caret;
}
