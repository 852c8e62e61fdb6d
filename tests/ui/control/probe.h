#pragma once

#include "px/event.h"
#include "ui/control/context_match.h"
#include "ui/control/function_command.h"

#include <gmock/gmock.h>

// A control that writes what it is told into a journal, as "name:what", and answers as the test has set.
class probe : public control
{
public:
    // The entries since the last call, with blanks between them.
    static std::string journal() { return std::exchange(entries, {}); }

    explicit probe(std::string name, rect area = {}) : name(std::move(name)) { set_bounds(area); }

    template <class Probe = probe>
    Probe* add(std::string child_name, rect area = {}, int z = 0)
    {
        const SP<Probe> child = make_sp<Probe>(std::move(child_name), area);
        child->set_z_order(z);
        add_child(child);
        return child.get();
    }

    void note(const std::string& what) const { entries += (entries.empty() ? "" : " ") + name + ':' + what; }
    void remove_from_parent() { parent()->remove_child(this); }

    bool pre_handle_event(const px_event_t* event) override { return on_pre_event && on_pre_event(*event); }
    bool handle_event(const px_event_t* event) override { return on_event && on_event(*event); }
    void on_layout() override
    {
        if (layout)
            layout();
    }
    void create_commands(command_list* commands) override
    {
        for (const char* command : command_names)
            add_command(commands, command, [=, this](const value& args) { note(make_command_string(command, args)); });
    }
    void input_focus_gained() override { note("gained"); }
    void input_focus_lost() override { note("lost"); }

    const std::string name;
    std::vector<const char*> command_names;
    std::function<bool(const px_event_t&)> on_pre_event, on_event;
    std::function<void()> layout;

private:
    static inline std::string entries;
};

// An animation that is a function.
class probe_animation : public control_animation
{
public:
    probe_animation(const char* name, std::function<bool()> step) : name(name), step(std::move(step)) {}

    const_substring get_name() const override { return name; }
    bool advance_time(double) override { return step(); }

private:
    const char* name;
    std::function<bool()> step;
};

inline void animate(control* c, const char* name, std::function<bool()> step)
{
    c->add_animation(std::make_unique<probe_animation>(name, std::move(step)));
}
