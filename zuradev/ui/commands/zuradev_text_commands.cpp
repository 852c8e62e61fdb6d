#include "zuradev/ui/commands/zuradev_text_commands.h"

#include "zuradev/ui/commands/text_command.h"
#include "zuradev/ui/control/mouse_commands.h"
#include "zuradev/ui/control/text_control_handler.h"
#include "zuradev/ui/control/view_setting.h"

namespace
{

constexpr const command_table* tables[] = {
    &bookmark_commands, //
    &clipboard_commands, &completion_commands, &document_commands, &macro_commands,
    &motion_commands,    &spelling_commands,   &typing_commands,   &undo_commands,
};

} // namespace

void zuradev_text_control::create_commands(command_list* commands)
{
    // The handler's come first, since of two with one name the later is found.
    if (handler_)
        handler_->create_commands(commands);
    add_mouse_commands(*this, commands);

    const bool is_widget = view_setting(view, "is_widget", false);
    for (const command_table* table : tables)
        for (const command_row& row : *table)
            if (row.in_widgets || !is_widget)
                commands->push_back(bind_command(this, row));
}
