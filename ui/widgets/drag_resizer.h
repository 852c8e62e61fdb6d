// Splitters: an edge of a control that the user drags to change a size.
#pragma once

#include "ui/control/control.h"

enum class control_side
{
    left,
    right,
    top,
    bottom,
};

// Changes a size between limits as the pointer moves, and has a control laid out again. A double click resets the size
// to the snap value, or to the minimum.
class drag_resizer final : public drag_handler
{
public:
    // The size must last as long as the control stays in its window. The direction is the change of the size for each
    // point of movement; with 1 or -1 sizes are whole numbers. A slow pointer sticks to the snap value, unless that
    // lies outside the limits.
    drag_resizer(const px_mouse_button_event_t* press, double* size, control* c, bool horizontal, double minimum,
                 double maximum, double direction, double snap);

    drag_result handle_event(const px_event_t* event) override;
    px_cursor_t calculate_cursor() override { return cursor; }

private:
    double snapped(double proposed, double speed) const;
    void set_size(double wanted);

    double* const size;
    const SP<control> laid_out;
    const window* const start_window;
    const bool horizontal;
    const double minimum;
    const double maximum;
    const double direction;
    const double snap; // 0 for none
    const double start_size;
    const point start_point;
    px_cursor_t cursor;
    bool finished = false;
};

// These two serve a splitter on one side of a control whose parent places it. The size is that of what lies beyond this
// side, and leaves the control some room.
void calculate_tracking_rect(control* c, const double* size, double minimum, control_side side, int id,
                             std::vector<tracking_rect>* rects);
SP<drag_handler> create_drag_resizer(control* c, double* size, double minimum, double snap, control_side side,
                                     const px_mouse_button_event_t* press);
