#pragma once

#include "ui/control/control.h"

// Follows a drag of the desktop over a window's controls, and remembers the one that would take it.
class system_drop
{
public:
    // Answers the operation that the target has chosen, or none.
    unsigned motion(control* root, point position, px_shared_data* data, unsigned operations);
    void exit(px_shared_data* data);
    bool accept(point position, px_shared_data* data, unsigned operations);

private:
    SP<control> system_drag_target;
};
