#include "px/detail/paint_areas.h"

namespace
{

// About as many pixels as can be painted in the time that a further area takes.
constexpr int64_t pixels_worth_an_area = 64 * 64;

int64_t pixel_count(recti r)
{
    return int64_t(r.width()) * r.height();
}

// How many more pixels the two take together than apart.
int64_t cost_of_joining(recti a, recti b)
{
    return pixel_count(enclosing(a, b)) - pixel_count(a) - pixel_count(b);
}

} // namespace

void add_paint_area(std::vector<recti>* areas, recti dirty)
{
    if (dirty.empty())
        return;
    // What has grown may now be worth joining with another.
    while (!areas->empty())
    {
        const auto nearest = std::ranges::min_element(*areas, {}, [&](recti a) { return cost_of_joining(a, dirty); });
        if (cost_of_joining(*nearest, dirty) > pixels_worth_an_area && areas->size() < max_paint_areas)
            break;
        dirty = enclosing(*nearest, dirty);
        areas->erase(nearest);
    }
    areas->push_back(dirty);
}

recti enclosing(recti a, recti b)
{
    if (a.empty() || b.empty())
        return a.empty() ? b : a;
    return encompass(encompass(a, { b.x1, b.y1 }), { b.x2, b.y2 });
}
