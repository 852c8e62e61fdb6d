#pragma once

#include "px/event.h"
#include "px/geometry.h"
#include "ui/control/drag_handler.h"
#include "zuradev/ui/text/editing/scoped_action.h"
#include "zuradev/ui/text/selection/selection_set.h"

class zuradev_text_control;

enum class selection_unit
{
    characters,
    words,
    lines,
    columns, // a region for each row of a rectangle
};

// The press of a mouse button that begins to select. Its position is in window coordinates.
struct selection_press
{
    point position;
    px_button_t button = px_button_t::left;
    selection_unit by = selection_unit::characters;
    bool additive = false;    // keeps the regions that there are
    bool subtractive = false; // cuts what is dragged over out of them
    bool extend = false;      // moves the caret of the last of them

    bool is_plain() const { return !additive && !subtractive && !extend; }
};

// Follows the pointer from a press until its button is released or a key is pressed, and scrolls while the pointer is
// outside the control. Every step starts again from the selection before the press, and all are one undo group.
class selection_drag : public drag_handler
{
public:
    ~selection_drag() override;

    drag_result handle_event(const px_event_t* event) override;
    px_cursor_t calculate_cursor() override;
    void tick(double now) override;

protected:
    selection_drag(zuradev_text_control& control, const selection_press& press);

    virtual void select_to_point(point in_window) = 0;
    // Selects the base with these regions added or cut out, and scrolls to the position.
    void select(const std::vector<SelectionRegion>& regions, int64_t shown);

    const SP<zuradev_text_control> control;
    const selection_press press;
    SelectionSet base;

private:
    bool pointer_is_inside() const;

    const ScopedAction action;
    point pointer;
    point translation;    // of the view, at the last step
    double last_tick = 0; // that scrolled
};
