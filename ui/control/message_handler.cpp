#include "ui/control/message_handler.h"

#include "ui/model/command.h"

namespace
{

template <class Record, class Handler>
bool deliver_drag(message_handler* to, ui_message message, Handler handler)
{
    const Record& drag = message.as<Record>();
    return (to->*handler)(drag.position, drag.operation);
}

template <class Record, class Handler>
bool choose_operation(message_handler* to, ui_message message, Handler handler)
{
    Record& drag = message.as<Record>();
    const unsigned chosen = (to->*handler)(drag.position, drag.data, drag.operations);
    if (chosen)
        drag.operations = chosen;
    return chosen != 0;
}

bool run_command(message_handler* to, const run_command_message& request)
{
    command* found = to->find_command(request.name);
    if (!found || !found->is_enabled(request.args))
        return false;
    found->run(request.args);
    return true;
}

} // namespace

bool message_handler::pre_handle_message(ui_message message)
{
    return message.type() == ui_message_type::event && pre_handle_event(message.as<event_message>().event);
}

bool message_handler::handle_message(ui_message message)
{
    using type = ui_message_type;
    switch (message.type())
    {
    case type::event: return handle_event(message.as<event_message>().event);
    case type::query_context: return query_context(message.as<query_context_message>().condition);
    case type::run_command: return run_command(this, message.as<run_command_message>());
    case type::get_input_client: return (message.as<get_input_client_message>().client = get_input_client());

    case type::begin_prediction: return begin_prediction();
    case type::commit_prediction: return commit_prediction();
    case type::rollback_prediction: return rollback_prediction();

    case type::mouse_enter: return mouse_enter();
    case type::mouse_exit: return mouse_exit();
    case type::has_tool_tip: return has_tool_tip();
    case type::get_tool_tip: return (message.as<get_tool_tip_message>().tip = get_tool_tip());
    case type::calculate_cursor:
    {
        auto& query = message.as<calculate_cursor_message>();
        return calculate_cursor(query.position, &query.cursor);
    }

    case type::drag_enter: return deliver_drag<drag_enter_message>(this, message, &message_handler::drag_enter);
    case type::drag_update: return deliver_drag<drag_update_message>(this, message, &message_handler::drag_update);
    case type::drag_accept: return deliver_drag<drag_accept_message>(this, message, &message_handler::drag_accept);
    case type::drag_exit: return drag_exit(message.as<drag_exit_message>().operation);

    case type::sys_drag_query:
    {
        const auto& drag = message.as<sys_drag_query_message>();
        return sys_drag_query(drag.data, drag.operations);
    }
    case type::sys_drag_enter:
        return choose_operation<sys_drag_enter_message>(this, message, &message_handler::sys_drag_enter);
    case type::sys_drag_motion:
        return choose_operation<sys_drag_motion_message>(this, message, &message_handler::sys_drag_motion);
    case type::sys_drag_exit: sys_drag_exit(message.as<sys_drag_exit_message>().data); return true;
    case type::sys_drag_accept:
    {
        const auto& drag = message.as<sys_drag_accept_message>();
        return sys_drag_accept(drag.position, drag.data, drag.operations);
    }
    }
    return false;
}
