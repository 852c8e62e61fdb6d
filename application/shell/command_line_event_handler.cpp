#include "application/shell/command_line_event_handler.h"

#include "application/shell/open_requests.h"
#include "base/command_line.h"

void command_line_event_handler::handle_command_line_blob(size_t size, const char* data, void (*)(void*), void*)
{
    if (command_line received; read_command_line_blob(size, data, &received))
        cl->files.insert(cl->files.end(), received.files.begin(), received.files.end());
}

void command_line_event_handler::open_files(const std::vector<const char*>& paths)
{
    cl->files.insert(cl->files.end(), paths.begin(), paths.end());
}
