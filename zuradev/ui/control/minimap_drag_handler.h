#pragma once

#include "px/geometry.h"
#include "ui/control/drag_handler.h"

class zuradev_minimap_control;

// Scrolls a text while the box of its minimap is dragged. Escape goes back to where it began.
class minimap_drag_handler final : public drag_handler
{
public:
    // The press is in the minimap's coordinates. Outside the box, it brings the middle of that under the pointer.
    minimap_drag_handler(SP<zuradev_minimap_control> minimap, point press);
    ~minimap_drag_handler() override;

    drag_result handle_event(const px_event_t* event) override;

private:
    void update(double pointer_y);

    const SP<zuradev_minimap_control> minimap;
    const point start_translation;
    double grab_offset; // from the top of the box
};
