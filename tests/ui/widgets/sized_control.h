#pragma once

#include "ui/control/control.h"
#include "ui/control/size_change.h"
#include "ui/widgets/scroll_target.h"

// A control of given sizes, that counts what its children report.
class sized_control : public control
{
public:
    explicit sized_control(control_size size = {}) : size(size) {}
    explicit sized_control(point fixed) : size{ fixed, fixed, fixed } {}

    control_size calculate_size() override { return size; }
    void on_child_size_dirty(control*) override { reports++; }

    control_size size;
    int reports = 0;
};

// The content of a scroll area.
class scrolled_control : public sized_control, public scroll_target
{
public:
    explicit scrolled_control(point preferred) : sized_control(control_size{ .preferred = preferred }) {}

    // Grows, or shrinks, above what is visible and below it.
    void grow(double above, double below)
    {
        size.preferred.y += above + below;
        tracked.y += above;
        report_size_change(this);
    }

    void setup_scrolling(scroller* s) override { area = s; }
    void on_viewport_changed(rect now, rect later) override { visible = now, destination = later; }
    void track_position(point position) override { tracked = position; }
    point get_tracked_position() override { return tracked; }
    point get_step_size() override { return { 1, 10 }; }
    bool allow_horizontal_scrolling() override { return scrolls_sideways; }

    scroller* area = nullptr;
    rect visible, destination;
    point tracked;
    bool scrolls_sideways = true;
};
