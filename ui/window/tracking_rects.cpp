#include "ui/window/tracking_rects.h"

#include "px/event.h"
#include "ui/control/coordinates.h"
#include "ui/window/window.h"

void tracking_rects::update_if_dirty()
{
    if (dirty)
        update_tracking_rects();
}

SP<drag_handler> tracking_rects::drag_for(const px_mouse_button_event_t& press)
{
    std::vector<SP<drag_handler>> handlers;
    for (const tracked_area& tracked : update_tracking_rects())
        if (tracked.owner && tracked.shape.area.contains({ press.x, press.y }))
            if (SP<drag_handler> handler = tracked.owner->drag_tracking_rect(tracked.id, &press))
                handlers.push_back(std::move(handler));
    // The press itself is about to change things.
    invalidate();
    if (handlers.empty())
        return {};
    return make_sp<multi_drag_handler>(std::move(handlers));
}

std::vector<tracking_rects::tracked_area> tracking_rects::update_tracking_rects()
{
    std::vector<tracked_area> areas;
    if (control* root = owner.get_root_control())
    {
        root->update_layout();
        collect(root, {}, root->local_bounds(), &areas);
    }
    std::vector<px_tracking_rect_t> shapes;
    for (const tracked_area& tracked : areas)
        shapes.push_back(tracked.shape);
    if (owner.px_window())
        px_set_tracking_rects(owner.px_window(), shapes.data(), int(shapes.size()));
    dirty = false;
    return areas;
}

void tracking_rects::collect(control* top, point origin, rect clip, std::vector<tracked_area>* out)
{
    std::vector<tracking_rect> own;
    top->create_tracking_rects(&own);
    for (const tracking_rect& r : own)
        out->push_back({ { intersect(to_parent_space(r.area, origin), clip), r.cursor }, r.owner, r.id });
    for (const SP<control>& child : top->children())
    {
        const rect bounds = to_parent_space(child->bounds(), origin);
        if (const rect visible = intersect(bounds, clip); !visible.empty())
            collect(child.get(), origin_of(bounds), visible, out);
    }
}
