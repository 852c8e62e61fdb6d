#include "application/window/window_command.h"

const char* window_command::description(const value& args, string_buffer* buffer)
{
    const char* text = definition.description ? definition.description(target, args, buffer) : nullptr;
    return text ? text : command::description(args, buffer);
}

void window_command::run(const value& args)
{
    definition.run(target, args);
}

bool window_command::is_enabled(const value& args)
{
    return !definition.is_enabled || definition.is_enabled(target, args);
}

bool window_command::is_visible(const value& args)
{
    return command::is_visible(args) && (!definition.is_visible || definition.is_visible(target, args));
}

bool window_command::is_checked(const value& args)
{
    return definition.is_checked && definition.is_checked(target, args);
}

void add_window_commands(edit_window& target, std::span<const window_command::row> table, command_list* commands)
{
    for (const window_command::row& definition : table)
        commands->push_back(std::make_unique<window_command>(target, definition));
}
