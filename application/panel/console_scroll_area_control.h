#pragma once

#include "ui/widgets/scroll_area_control.h"

// The scroll area around the text that a panel prints. It asks for a few lines, however many there are.
class console_scroll_area_control final : public scroll_area_control
{
public:
    using scroll_area_control::scroll_area_control;

    control_size calculate_size() override
    {
        const point one_line = scroll_area_control::calculate_size().min;
        return { .min = one_line, .preferred = { one_line.x, preferred_lines * one_line.y } };
    }

private:
    static constexpr int preferred_lines = 6;
};
