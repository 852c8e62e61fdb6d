// The start of the platform layer, its loop, and what reaches the program as a whole. Main thread only.
#pragma once

#include <cstddef>
#include <functional>
#include <vector>

class px_file_system;

// Requests from outside the program.
class px_application_event_handler
{
public:
    virtual ~px_application_event_handler() = default;

    // Asked on SIGTERM, SIGINT and SIGHUP; true ends the loop.
    virtual bool can_quit() = 0;
    // The X server has ended or cut the connection. The process ends after this call, which can show nothing.
    virtual void display_lost() {}
    // The serialised command line of another process. When that process waits, on_file_closed is not null, and is to
    // be called with the argument once for each of its files; or else px_hang_up.
    virtual void handle_command_line_blob(size_t size, const char* data, void (*on_file_closed)(void*),
                                          void* argument) = 0;
    virtual void open_files(const std::vector<const char*>& paths) = 0;
    virtual void new_file() = 0;
};

// The handler is borrowed, and may be set before px_init. The second call says that start-up is complete: from then on
// other processes can hand over their command lines.
void px_set_application_event_handler(px_application_event_handler* handler);

// Ends the connection to a process that waits, which then fails. The argument is that of its request.
void px_hang_up(void* argument);

// Starts what needs no display: the main queue, the file system, which it answers, and the textures. They live until
// the process ends, and further calls only answer the same file system. Directory watches need no more than this.
px_file_system* px_init_services();

// Starts those services, opens the display, and tries to become the one editor of the data directory, which init_paths
// has decided before. False, after a line on standard error, when there is no display. fs may be null.
[[nodiscard]] bool px_init(const char* app_name, const char* bundle_identifier, int argc, char** argv,
                           px_file_system** fs);

// False while another editor has the data directory, and with it the session files.
bool px_owns_data_directory();
// True when another editor has the data directory: the command line has then gone to that one, and wait_count of its
// files have been closed, or a line on standard error says that it could not be reached, and reached is false.
bool px_check_already_running(size_t size, const char* data, int wait_count, bool* reached = nullptr);

// The picture that all windows carry. One that cannot be read is logged.
void px_set_application_icon(const char* path);

// Runs the loop until px_exit_event_loop, or not at all when that has been called already. That call also cancels open
// dialogs, and no work item runs after it.
void px_run_event_loop();
void px_exit_event_loop();

// Whether this event or work item runs inside another, whose dialog, menu or drag is still open.
bool px_is_loop_nested();

// Runs every wait for the end of such a dialog, menu or drag. The application may set it, to release a lock for as long
// as the wait lasts.
extern void (*g_run_nested_wait)(const std::function<void()>& wait);
