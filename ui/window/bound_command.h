#pragma once

#include "base/log.h"
#include "ui/model/command.h"
#include "ui/window/window.h"

// parse_command for a command string that input has led to, with the lines that the log gets for it.
[[nodiscard]] inline bool parse_bound_command(const_substring text, const_substring* name, value* args)
{
    if (g_log_commands)
        log_helper() << "command: " << text;
    if (parse_command(text, name, args))
        return true;
    log_helper() << "Unable to parse command: " << text;
    return false;
}
