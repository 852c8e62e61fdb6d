#pragma once

#include "px/geometry.h"

#include <optional>
#include <vector>

class caret_control;
class zuradev_text_control;

// The carets that a text control shows: while it has the focus, one for each region whose caret is in or near sight;
// while text is dragged over it, only the one where that would land.
class caret_list
{
public:
    explicit caret_list(zuradev_text_control& owner) : owner(owner) {}

    // To be called after anything that moves, shows or hides a caret.
    void update();
    // From the next update on, all carets begin to blink anew, fully visible at first.
    void restart_phase();
    // Where a drag over the text would drop it, in window coordinates; none when the drag has left.
    void set_drop_point(std::optional<point> position) { drop_point = position; }
    std::optional<point> get_drop_point() const { return drop_point; }

private:
    std::vector<rect> places() const;

    zuradev_text_control& owner;
    std::vector<caret_control*> carets; // children of the owner, in the order of the text
    std::optional<point> drop_point;
    double caret_phase_start = 0;
    bool inverse_caret_state = false; // the setting, as it was at the last update
};
