#include "ui/control/size_change.h"

#include "px/main_queue.h"
#include "ui/control/control.h"

void report_size_change(control* changed)
{
    if (control* parent = changed->parent())
        parent->on_child_size_dirty(changed);
}

void report_size_change_later(control* changing)
{
    if (changing->parent())
        px_set_timeout([changed = SP<control>(changing)] { report_size_change(changed.get()); }, 0);
}

void request_layout_and_report(control* container)
{
    if (container->local_bounds() != rect{})
        container->mark_layout_dirty();
    report_size_change(container);
}
