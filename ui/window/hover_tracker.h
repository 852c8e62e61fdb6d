#pragma once

#include "ui/control/control.h"

// Knows the controls under a window's pointer, gives them its motion, and tells them when it comes and goes.
class hover_tracker
{
public:
    void mouse_moved(control* root, const px_event_t& motion);
    void mouse_left();

private:
    std::vector<SP<control>> hover_controls; // from the root to the one in front
};
