#pragma once

#include "ui/control/control.h"

// The tracking rectangles of all controls of a window. The platform knows them for their cursors.
class tracking_rects
{
public:
    explicit tracking_rects(window& owner) : owner(owner) {}

    // Has the rectangles collected anew, since they may have changed.
    void invalidate() { dirty = true; }
    void update_if_dirty();

    // The drags that the controls start for a press in their rectangles, as one. Null when there are none.
    SP<drag_handler> drag_for(const px_mouse_button_event_t& press);

private:
    // In window coordinates. Whoever is asked for a drag may remove other controls, hence the references.
    struct tracked_area
    {
        px_tracking_rect_t shape;
        SP<control> owner;
        int id;
    };

    std::vector<tracked_area> update_tracking_rects();
    static void collect(control* top, point origin, rect clip, std::vector<tracked_area>* out);

    window& owner;
    bool dirty = true;
};
