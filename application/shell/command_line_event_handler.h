#pragma once

#include "px/application.h"

struct command_line;

// Stands in for the window list during start-up: the files that it is asked to open join those of the command line.
class command_line_event_handler final : public px_application_event_handler
{
public:
    // It is borrowed.
    explicit command_line_event_handler(command_line* cl) : cl(cl) {}

    bool can_quit() override { return true; }
    void handle_command_line_blob(size_t size, const char* data, void (*)(void*), void*) override;
    void open_files(const std::vector<const char*>& paths) override;
    void new_file() override {}

private:
    command_line* const cl;
};
