#pragma once

#include "ui/control/control.h"
#include "ui/model/command.h"

#include <functional>

// A command that is no more than a function, and perhaps a second one that says when it is enabled.
class function_command final : public command
{
public:
    using action = std::function<void(const value& args)>;
    using condition = std::function<bool(const value& args)>;

    // The name is borrowed.
    function_command(const char* name, action on_run, condition enabled)
        : name_(name), on_run(std::move(on_run)), enabled(std::move(enabled))
    {}

    const char* name() const override { return name_; }
    void run(const value& args) override { on_run(args); }
    bool is_enabled(const value& args) override { return !enabled || enabled(args); }

private:
    const char* name_;
    action on_run;
    condition enabled;
};

inline void add_command(command_list* commands, const char* name, function_command::action on_run,
                        function_command::condition enabled = nullptr)
{
    commands->push_back(std::make_unique<function_command>(name, std::move(on_run), std::move(enabled)));
}
