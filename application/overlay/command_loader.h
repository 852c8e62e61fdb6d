#pragma once

#include "ui/control/context_match.h"
#include "ui/settings/file_watcher.h"

// One entry of the command palette.
struct command_t
{
    std::string caption;
    std::string command;                // a command string
    std::vector<context_match> context; // it is offered where all of them hold
    bool is_of_project = false;         // which may have named it like one of the editor's commands
};

// The entries of all packages' "*.corvane-commands", kept in step with those files:
// [{"caption": "View: Zoom", "command": "name", "args": {}, "context": [{"key": "k"}]}]
class command_loader
{
public:
    // Both are borrowed. The files are read in the background; one that does not parse is reported and left out.
    command_loader(catalogue* packages, px_file_system* fs);

    // In the order of the packages. They are replaced when all files have been read again.
    const std::vector<command_t>& commands() const { return commands_; }
    bool is_loading() const { return current_load != nullptr; }

private:
    struct load;

    void reload();
    void finish_load();

    catalogue* const packages;
    px_file_system* const fs;
    std::vector<command_t> commands_;
    std::shared_ptr<load> current_load; // its reads hold it weakly, and so come to nothing once it is dropped
    file_watcher watcher;
};

// The application's loader; null before the packages are known.
extern command_loader* g_command_loader;
