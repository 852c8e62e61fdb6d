#include "zuradev/ui/completion/custom_scroll_area_control.h"

control_size custom_scroll_area_control::calculate_size()
{
    control_size size = scroll_area_control::calculate_size();
    if (const double limit = max_rows * get_step_size().y; size.preferred.y > limit)
        size.preferred = { size.preferred.x + force_get_vertical_scrollbar_width(), limit };
    size.preferred.x = std::clamp(size.preferred.x, MIN_WIDTH, MAX_WIDTH);
    return size;
}
