#include "ui/window/system_drop.h"

#include "ui/control/routing.h"

unsigned system_drop::motion(control* root, point position, px_shared_data* data, unsigned operations)
{
    const SP<control> target =
        route_message_using_position(sys_drag_query_message{ position, data, operations }, root, position);
    if (target != system_drag_target)
    {
        exit(data);
        system_drag_target = target;
        if (target)
            target->handle_message(sys_drag_enter_message{ position, data, operations });
    }
    sys_drag_motion_message offer{ position, data, operations };
    return target && target->handle_message(offer) ? offer.operations : 0;
}

void system_drop::exit(px_shared_data* data)
{
    if (const SP<control> target = std::exchange(system_drag_target, {}))
        target->handle_message(sys_drag_exit_message{ {}, data, 0 });
}

bool system_drop::accept(point position, px_shared_data* data, unsigned operations)
{
    // What a control took that is in no window any more would be lost, while the source thinks it has been moved.
    if (system_drag_target && !system_drag_target->get_window())
        exit(data);
    const SP<control> target = std::exchange(system_drag_target, {});
    return target && target->handle_message(sys_drag_accept_message{ position, data, operations });
}
