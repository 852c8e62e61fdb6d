#pragma once

#include "base/substring.h"

#include <memory>
#include <vector>

// Something about a control that changes over time. The control owns it, and has at most one of each name.
class control_animation
{
public:
    virtual ~control_animation() = default;

    virtual const_substring get_name() const = 0;
    // False when this step was the last. The time is that of time_now_seconds. The step may clear or replace any
    // animation, this one too, and may take the control out of its window.
    virtual bool advance_time(double now) = 0;
};

// The running animations of one control, the newest first.
class animation_list
{
public:
    // Replaces the one with the same name, if there is one.
    void add(std::unique_ptr<control_animation> animation);
    void clear(const_substring name);
    control_animation* find(const_substring name) const;
    bool empty() const { return running.empty(); }

    // Advances them all, and drops those that have ended.
    void tick(double now);

private:
    // Shared, since a tick that is under way holds them too.
    std::vector<std::shared_ptr<control_animation>> running;
};
