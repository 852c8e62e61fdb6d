#pragma once

#include "ui/widgets/scroll_area_control.h"

// The scroll area of the completion popup: always of one width, and as high as its rows, up to a limit.
class custom_scroll_area_control : public scroll_area_control
{
public:
    static constexpr double MIN_WIDTH = 300;
    static constexpr double MAX_WIDTH = 300;
    static constexpr int max_rows = 8;

    using scroll_area_control::scroll_area_control;

    control_size calculate_size() override;
};
