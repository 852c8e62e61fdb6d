#pragma once

#include "application/plugins/python_call.h"
#include "ui/model/command.h"

// A command that a plugin defines. Each operation calls the object's method of that name with "_" at its end; after an
// error there the answer is false, or the description that every command has.
class python_command final : public command
{
public:
    // The caller holds the interpreter's lock. The name is asked for once, and is empty when that fails.
    explicit python_command(const bp::object& command_object);

    const char* name() const override { return name_.c_str(); }
    const char* description(const value& args, string_buffer* out) override;
    void run(const value& args) override;
    bool is_enabled(const value& args) override { return ask("is_enabled_", args); }
    bool is_visible(const value& args) override { return command::is_visible(args) && ask("is_visible_", args); }
    bool is_checked(const value& args) override { return ask("is_checked_", args); }

private:
    bp::object call(const char* method, const value& args) const;
    bool ask(const char* method, const value& args) const;

    const PythonRef object;
    std::string name_;
};
