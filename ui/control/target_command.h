#pragma once

#include "ui/control/control.h"
#include "ui/model/command.h"

#include <span>

// A row of a table of commands, bound to what they act on, such as a window.
template <class Target>
class target_command final : public command
{
public:
    struct row
    {
        using question = bool (*)(Target&, const value& args);

        const char* name;
        void (*run)(Target&, const value& args);

        // Without these it is enabled, visible and not checked.
        question is_enabled = nullptr;
        question is_visible = nullptr;
        question is_checked = nullptr;

        // A caption that is always the same, or one that varies. When both are null, it is made from the name.
        const char* caption = nullptr;
        const char* (*description)(Target&, const value& args, string_buffer* buffer) = nullptr;
    };

    // The target and the row are borrowed.
    target_command(Target& target, const row& definition) : target(target), definition(definition) {}

    const char* name() const override { return definition.name; }

    const char* description(const value& args, string_buffer* buffer) override
    {
        const char* text = definition.description ? definition.description(target, args, buffer) : definition.caption;
        return text ? text : command::description(args, buffer);
    }

    void run(const value& args) override { definition.run(target, args); }

    bool is_enabled(const value& args) override
    {
        return !definition.is_enabled || definition.is_enabled(target, args);
    }

    bool is_visible(const value& args) override
    {
        return command::is_visible(args) && (!definition.is_visible || definition.is_visible(target, args));
    }

    bool is_checked(const value& args) override { return definition.is_checked && definition.is_checked(target, args); }

private:
    Target& target;
    const row& definition;
};

// Appends a command for each row of a table that is never destroyed.
template <class Target>
void add_commands(Target& target, std::span<const typename target_command<Target>::row> table, command_list* commands)
{
    for (const auto& definition : table)
        commands->push_back(std::make_unique<target_command<Target>>(target, definition));
}
