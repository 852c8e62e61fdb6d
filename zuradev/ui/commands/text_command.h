// The command objects that stand for the rows of the tables.
#pragma once

#include "ui/model/command.h"
#include "zuradev/ui/commands/command_row.h"

#include <memory>

// A row, bound to the control that owns this command. It runs outside any undo group.
class xbound_command : public command
{
public:
    xbound_command(zuradev_text_control* control, const command_row& row) : control(control), row(row) {}

    const char* name() const override { return row.name; }
    const char* description(const value& args, string_buffer* buffer) override;
    bool is_enabled(const value& args) override;
    bool is_visible(const value& args) override;
    bool is_checked(const value& args) override;
    void run(const value& args) final;

protected:
    virtual void perform(const command_call& call) { row.run(call); }

    zuradev_text_control* const control;
    const command_row& row;

private:
    command_call call_with(const value& args) const;
};

// Gives each run one undo group, which is labelled with the command string.
class text_command final : public xbound_command
{
public:
    using xbound_command::xbound_command;

    bool leave_undo_group_open() const { return row.undo != undo_group::closed; }
    bool keep_undo_group_if_empty() const { return row.undo == undo_group::kept_if_empty; }

private:
    void perform(const command_call& call) override;
};

// Makes the command object of a row, which must outlive it.
std::unique_ptr<command> bind_command(zuradev_text_control* control, const command_row& row);
