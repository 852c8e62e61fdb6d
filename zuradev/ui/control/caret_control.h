#pragma once

#include "px/color.h"
#include "ui/control/control.h"

enum class CaretStyle;

// How a caret comes and goes.
struct caret_blink
{
    bool operator==(const caret_blink&) const = default;

    bool moves() const;
    // 255 or a multiple of 16, so that a fade takes few frames. Times are those of time_now_seconds.
    uint8_t calculate_alpha(double now) const;

    CaretStyle style{};
    double period = 0; // in seconds; 0 for none
    double phase_start = 0;
};

// One caret of a text control, whose child it is: a bar when it is higher than wide, and else an underline.
// As it blinks, only its own few pixels are painted again.
class caret_control final : public control
{
public:
    struct look
    {
        bool operator==(const look&) const = default;

        color caret_color;
        bool wide = false;        // two points in place of one
        double gutter_offset = 0; // it is not drawn over that much at the left of the parent's visible part
    };

    void set_look(const look& to);
    void set_blink(const caret_blink& to);

    void draw(px_render_context* context, rect area) override;
    // The pointer meets the text.
    bool hit_test(point) override { return false; }

private:
    class caret_animation;

    void set_time(double now);

    look look_;
    caret_blink blink;
    double current_time = 0;
    uint8_t alpha = 255;
};
