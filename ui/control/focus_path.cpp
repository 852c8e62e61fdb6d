#include "ui/control/focus_path.h"

#include "ui/control/control.h"

bool is_on_focus_path(const control* c)
{
    while (c->parent() && c->parent()->focused_child() == c)
        c = c->parent();
    return !c->parent();
}

control* innermost_focused(control* root)
{
    while (root->focused_child())
        root = root->focused_child();
    return root;
}
