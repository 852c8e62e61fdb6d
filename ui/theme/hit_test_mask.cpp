#include "ui/theme/hit_test_mask.h"

#include "base/numeric.h"
#include "ui/control/control.h"
#include "ui/theme/offscreen_image.h"

namespace
{

vector2i covered_size(rect bounds)
{
    return { truncate_to<int>(std::ceil(bounds.x2) - std::floor(bounds.x1)),
             truncate_to<int>(std::ceil(bounds.y2) - std::floor(bounds.y1)) };
}

point origin_in_mask(rect bounds)
{
    return { bounds.x1 - std::floor(bounds.x1), bounds.y1 - std::floor(bounds.y1) };
}

} // namespace

hit_test_mask::hit_test_mask(control* c) : size(covered_size(c->bounds()))
{
    const offscreen_image image(size, 1);
    if (!image.context())
        return;
    const point origin = origin_in_mask(c->bounds());
    image.context()->translate(origin.x, origin.y);
    c->draw(image.context(), c->local_bounds());

    const px_pixel_buffer drawn = image.pixels();
    alpha.reserve(size_t(size.x) * size.y);
    for (ptrdiff_t y = 0; y < size.y; y++)
        for (int x = 0; x < size.x; x++)
            alpha.push_back(drawn.pixels[y * drawn.stride + x] >> 24);
}

bool hit_test_mask::fits(const control* c) const
{
    return size == covered_size(c->bounds());
}

bool hit_test_mask::reaches(const control* c, point local, float level) const
{
    const point p = origin_in_mask(c->bounds()) + local;
    return !alpha.empty() && rect{ 0, 0, double(size.x), double(size.y) }.contains(p) &&
           alpha[size_t(p.y) * size.x + size_t(p.x)] >= level * 255;
}
