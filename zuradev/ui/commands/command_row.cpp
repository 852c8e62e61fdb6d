#include "zuradev/ui/commands/command_row.h"

#include "zuradev/core/notification_manager.h"
#include "zuradev/ui/text/view/text_buffer_view.h"

TextBuffer& command_call::buffer() const
{
    return *view->buffer();
}

void show_status(const std::string& text)
{
    NotificationManager::instance()->statusMessage(text);
}
