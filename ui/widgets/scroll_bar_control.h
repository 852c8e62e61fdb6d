#pragma once

#include "ui/widgets/button_control.h"
#include "ui/widgets/scroll_data_source.h"

class scroll_bar_control;

enum class scroll_bar_orientation
{
    vertical,
    horizontal,
};

// The thumb of a scroll bar. Its content margin is the bar's thickness and its own least length.
class puck_control final : public button_control
{
public:
    static const meta_class* class_get_class();
    const meta_class* get_class() const override { return class_get_class(); }

    bool handle_event(const px_event_t* event) override;
    bool mouse_enter() override;
    bool mouse_exit() override;
    bool calculate_cursor(point position, px_cursor_t* cursor) override;

private:
    scroll_bar_control* bar() const;
};

// Shows one axis of a scroll data source, and changes it when its track is clicked or its puck is dragged. Either lets
// clicks fall through while it is invisible.
class scroll_bar_control final : public themed_control, scroll_data_source::subscriber
{
public:
    // The bar and its source may each outlive the other.
    scroll_bar_control(scroll_data_source* source, scroll_bar_orientation orientation);
    ~scroll_bar_control() override;

    static const meta_class* class_get_class();
    const meta_class* get_class() const override { return class_get_class(); }

    puck_control* puck() const { return puck_; }
    // Null once it is gone.
    scroll_data_source* source() const { return source_; }

    // Resizes the bar to its smallest size, and moves it to the origin.
    void calculate_bounds();
    // How far the content moves for one point of the puck's way.
    double position_adjust_factor() const;

    control_size calculate_size() override;
    void on_layout() override;
    void on_child_size_dirty(control* child) override;
    bool handle_event(const px_event_t* event) override;
    bool mouse_enter() override;
    bool mouse_exit() override;
    bool calculate_cursor(point position, px_cursor_t* cursor) override;

private:
    class puck_drag_handler;
    struct track;
    friend class puck_control;

    void on_scroll_data_updated() override { reshape_puck(); }
    void on_scroll_source_destroyed() override { source_ = nullptr; }

    double along(point p) const { return orientation == scroll_bar_orientation::vertical ? p.y : p.x; }
    track measure_track() const;
    void reshape_puck();
    bool click_track(const px_mouse_button_event_t& press);
    void drag_puck(point press_point);
    // Asks the source to scroll on this bar's axis, within the range.
    void request_position(double position, bool animate);
    void report_pointer(bool entered);

    const scroll_bar_orientation orientation;
    scroll_data_source* source_;
    puck_control* const puck_; // the only child
};
