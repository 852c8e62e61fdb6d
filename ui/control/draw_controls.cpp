#include "ui/control/draw_controls.h"

#include "px/render_context.h"
#include "ui/control/control.h"
#include "ui/control/coordinates.h"

#include <ranges>
#include <span>

namespace
{

// What has to be painted of an area whose coordinates start at the origin. Empty for nothing.
rect needed_part(rect area, point origin, std::span<const rect> dirty)
{
    rect needed;
    for (const rect& r : dirty)
    {
        const rect part = intersect(area, to_child_space(r, origin));
        if (part.empty())
            continue;
        if (!needed.empty())
            return area;
        needed = part;
    }
    return needed;
}

} // namespace

void draw_controls(px_render_context* context, control* top, rect area)
{
    draw_controls(context, top, area, {}, &area, 1);
}

void draw_controls(px_render_context* context, control* top, rect area, point origin, const rect* dirty, int count)
{
    top->draw(context, area);
    const std::vector<SP<control>> children = top->children();
    for (const SP<control>& child : children | std::views::reverse)
    {
        const rect needed = needed_part(intersect(child->bounds(), area), origin, { dirty, size_t(count) });
        if (needed.empty() || child->parent() != top)
            continue;
        const point offset = origin_of(child->bounds());
        context->push_state();
        context->restrict_clip_rect(child->bounds());
        context->translate(offset.x, offset.y);
        draw_controls(context, child.get(), to_child_space(needed, offset), origin + offset, dirty, count);
        context->pop_state();
    }
}
