#include "zuradev/ui/commands/text_command.h"

#include "zuradev/ui/control/text_control.h"
#include "zuradev/ui/text/editing/scoped_action.h"
#include "zuradev/ui/text/view/text_buffer_view.h"

const char* xbound_command::description(const value& args, string_buffer* buffer)
{
    const std::string caption = row.description ? row.description(call_with(args)) : row.caption;
    if (caption.empty())
        return command::description(args, buffer);
    buffer->append(caption);
    return buffer->c_str();
}

bool xbound_command::is_enabled(const value& args)
{
    return !row.is_enabled || row.is_enabled(call_with(args));
}

bool xbound_command::is_visible(const value& args)
{
    return command::is_visible(args) && (!row.is_visible || row.is_visible(call_with(args)));
}

bool xbound_command::is_checked(const value& args)
{
    return row.is_checked && row.is_checked(call_with(args));
}

void xbound_command::run(const value& args)
{
    // A listener, or work that runs during a dialog, may close the control that owns this command.
    const SP<zuradev_text_control> held(control);
    perform(call_with(args));
}

command_call xbound_command::call_with(const value& args) const
{
    return { control, control->view, args };
}

void text_command::perform(const command_call& call)
{
    control->mark_changes_dirty();
    const ScopedAction action(make_command_string(name(), call.args), call.view->buffer(), leave_undo_group_open(),
                              keep_undo_group_if_empty());
    row.run(call);
}

std::unique_ptr<command> bind_command(zuradev_text_control* control, const command_row& row)
{
    if (row.undo == undo_group::none)
        return std::make_unique<xbound_command>(control, row);
    return std::make_unique<text_command>(control, row);
}
