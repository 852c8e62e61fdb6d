#pragma once

#include "ui/control/control.h"

// Makes the child one of the parent's, or takes it out, unless that is so already. The caller holds a reference to it.
inline void show_control(control* parent, control* child, bool show)
{
    if (show && !child->parent())
        parent->add_child(child);
    else if (!show && child->parent())
        parent->remove_child(child);
}
