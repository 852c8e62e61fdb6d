#pragma once

#include "ui/control/control.h"
#include "ui/model/command.h"

#include <span>

class edit_window;

// A command of an editor window, made from a row of a table.
class window_command final : public command
{
public:
    // What is left out is as for any command, and so is a description that is answered with null.
    struct row
    {
        using question = bool (*)(edit_window&, const value& args);

        const char* name;
        void (*run)(edit_window&, const value& args);
        question is_enabled = nullptr;
        question is_visible = nullptr;
        question is_checked = nullptr;
        const char* (*description)(edit_window&, const value& args, string_buffer* buffer) = nullptr;
    };

    // Both are borrowed.
    window_command(edit_window& target, const row& definition) : target(target), definition(definition) {}

    const char* name() const override { return definition.name; }
    const char* description(const value& args, string_buffer* buffer) override;
    void run(const value& args) override;
    bool is_enabled(const value& args) override;
    bool is_visible(const value& args) override;
    bool is_checked(const value& args) override;

private:
    edit_window& target;
    const row& definition;
};

// Appends a command for each row of a table that is never destroyed.
void add_window_commands(edit_window& target, std::span<const window_command::row> table, command_list* commands);
