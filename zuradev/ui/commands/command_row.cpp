#include "zuradev/ui/commands/command_row.h"

#include "zuradev/core/notification_manager.h"
#include "zuradev/ui/text/view/text_buffer_view.h"

TextBuffer& command_call::buffer() const
{
    return *view->buffer();
}

std::string counted(size_t count, const char* noun)
{
    return std::to_string(count) + ' ' + noun + (count == 1 ? "" : "s");
}

void show_status(const std::string& text)
{
    NotificationManager::instance()->statusMessage(text);
}
