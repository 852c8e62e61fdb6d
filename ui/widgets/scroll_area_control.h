#pragma once

#include "ui/control/control.h"
#include "ui/widgets/scroll_data_source.h"
#include "ui/widgets/scroll_target.h"

#include <array>
#include <optional>

class scroll_animation;
class scroll_bars;
struct px_scroll_event_t;

// Shows a part of one control and scrolls it: by the wheel, by scroll bars that come when they are needed, and when
// the content asks.
class scroll_area_control : public control, public scroller, public scroll_data_source
{
public:
    enum class control_side
    {
        left,
        top,
        right,
        bottom,
    };

    // The target is borrowed; usually it is the content.
    scroll_area_control(SP<control> content, scroll_target* target);
    ~scroll_area_control() override;

    static const meta_class* class_get_class();
    const meta_class* get_class() const override { return class_get_class(); }

    control* get_content() const { return content; }
    // A control that stands still at one side, at its preferred size; null for none. Whoever changes that size asks
    // for the area's layout.
    void set_header_control(control_side side, SP<control> header);

    // Overlay bars take no room: they lie over the content, and fade out when nothing scrolls.
    void set_overlay(bool on);
    bool get_overlay() const;
    // A bar that is not wanted never shows. The area still scrolls that way.
    void set_wanted_bars(bool vertical, bool horizontal);
    // Shows overlay bars for a moment.
    void flash_scroll_bars();
    // 0 while there is no such bar.
    double get_vertical_scrollbar_width() const;
    // The width that this bar has or would have.
    double force_get_vertical_scrollbar_width();

    // The nearest whole position at which the view lies within the content.
    point clamp_scroll_position(point position);

    // scroller
    void scroll_to(point position, bool animate, bool clamp) override;
    void scroll_by(point delta, bool animate) override { scroll_to(get_position(false) + delta, animate, true); }
    void reveal(point spot, bool animate) override { reveal(rect{ spot.x, spot.y, spot.x, spot.y }, animate); }
    void reveal(rect area, bool animate) override;
    void on_background_color_changed() override { apply_background_color_tint(); }

    // scroll_data_source
    void set_scroll_position(point position, bool animate) override { scroll_to(position, animate, true); }
    point get_position(bool current) override;
    point get_range() override;
    point get_view_size() override;
    point get_step_size() override { return target->get_step_size(); }
    void mouse_enter_exit_scroll_bar(control* bar, bool entered) override;

    // control
    control_size calculate_size() override { return content->calculate_size(); }
    void on_layout() override;
    void on_child_size_dirty(control* child) override;
    void on_window_changed() override;
    bool handle_event(const px_event_t* event) override;

    // For the creator to set.
    bool stick_to_top = true; // a view at the very top stays there when the content's size changes
    bool stick_to_bottom = true;
    bool smooth_scrolling = true;
    bool show_scroll_bars = true;
    bool always_show_vertical_bar = false; // unless it is an overlay bar
    bool always_show_horizontal_bar = false;

private:
    class viewport_control;
    struct axis;

    enum class layout_phase
    {
        idle,
        running,
        repeat, // a size has changed while it ran
    };

    void on_wheel(const px_scroll_event_t& wheel);
    scroll_animation* running_scroll(const axis& along) const;
    void animate_scroll(const axis& along, point to, bool clamp);
    void scroll_to_impl(point position, bool clamp);
    void announce_position();

    void request_layout();
    void run_layout();
    rect room_within_headers() const;
    void place_headers(rect outer);
    void place_content(point position);
    void on_preferred_size_changed();
    bool follows_end();
    double end_position() const;
    void apply_background_color_tint();

    control* const content; // the viewport's only child
    scroll_target* const target;
    control* const viewport;
    const std::unique_ptr<scroll_bars> bars;
    std::array<control*, 4> headers{}; // by side
    std::optional<control_size> content_size;
    layout_phase layout_state = layout_phase::idle;
    bool want_vertical_bar = true;
    bool want_horizontal_bar = true;
};
