#pragma once

#include "ui/model/command.h"

#include <functional>

// A command that takes no arguments.
class bound_command final : public command
{
public:
    // The name is borrowed. Without the second function it is always enabled.
    bound_command(const char* name, std::function<void()> on_run, std::function<bool()> enabled = nullptr)
        : name_(name), on_run(std::move(on_run)), enabled(std::move(enabled))
    {}

    const char* name() const override { return name_; }
    void run(const value&) override { on_run(); }
    bool is_enabled(const value&) override { return !enabled || enabled(); }

private:
    const char* const name_;
    const std::function<void()> on_run;
    const std::function<bool()> enabled;
};
