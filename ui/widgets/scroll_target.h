// What a scroll area and its content know of each other. A scroll position is the point of the content that lies at
// the top left corner of the view.
#pragma once

#include "px/color.h"
#include "px/geometry.h"

// What the content may ask of its scroll area.
class scroller
{
public:
    // Clamping keeps the view within the content, and on whole points.
    virtual void scroll_to(point position, bool animate, bool clamp) = 0;
    // Adds the delta to the position that the scroll is heading for.
    virtual void scroll_by(point delta, bool animate) = 0;
    // Scrolls no further than is needed. Of an area that is larger than the view, the start is shown.
    virtual void reveal(point spot, bool animate) = 0;
    virtual void reveal(rect area, bool animate) = 0;
    virtual void on_background_color_changed() = 0;

protected:
    ~scroller() = default;
};

// What the content must answer. It reports a new preferred size to its parent, like any control.
class scroll_target
{
public:
    // Called when the area is made. A target that is the content itself may outlive the area, and gets null at its end.
    virtual void setup_scrolling(scroller* area) = 0;
    // What is visible of the content, and what will be when the scroll has come to rest.
    virtual void on_viewport_changed(rect visible, rect destination) = 0;

    // The target notes the position in its own terms, such as a row and an offset, and later answers where that lies
    // by then. So the same item stays at the top while the content changes.
    virtual void track_position(point position) = 0;
    virtual point get_tracked_position() = 0;

    // How far one step of the wheel goes.
    virtual point get_step_size() = 0;
    virtual bool allow_vertical_scrolling() { return true; }
    virtual bool allow_horizontal_scrolling() { return true; }

    // These two decide how the scroll bars look.
    virtual bool is_content_light() { return true; }
    virtual bool get_background_color(color*) { return false; }

protected:
    ~scroll_target() = default;
};
