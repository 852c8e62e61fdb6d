#include "application/pane/group_area.h"
#include "application/panel/status_bar.h"
#include "application/window/edit_window.h"
#include "application/window/panel_host.h"
#include "application/window/side_bar.h"
#include "px/event.h"
#include "ui/widgets/drag_resizer.h"

namespace
{

constexpr double max_panel_share = 0.8;
constexpr double min_groups_width = 50;

enum splitter
{
    panel_splitter,
    side_bar_splitter,
};

void place_at_bottom(control* part, double height, rect* room)
{
    part->set_bounds({ room->x1, room->y2 - height, room->x2, room->y2 });
    room->y2 -= height;
}

} // namespace

void edit_window::on_layout()
{
    rect room = local_bounds();
    if (room.width() == 0 && room.height() == 0)
        return;

    if (status_bar& bar = get_status_bar(); bar.parent())
    {
        const double height = bar.calculate_size().min.y;
        place_at_bottom(&bar, height < room.height() ? height : 0, &room);
    }
    if (dialog_panel_control* panel = panels().current_panel())
        place_at_bottom(panel, std::min(std::floor(room.height() * max_panel_share), panel->wanted_height()), &room);
    if (control* side = get_side_bar().get_control(); side->parent())
    {
        room.x1 = std::max(0.0, std::trunc(std::min(get_side_bar().width, room.width() - min_groups_width)));
        side->set_bounds({ 0, room.y1, room.x1, room.y2 });
    }
    groups().get_control()->set_bounds(room);
}

void edit_window::create_tracking_rects(std::vector<tracking_rect>* rects)
{
    if (dialog_panel_control* panel = panels().current_panel())
        if (const control_size size = panel->calculate_size(); size.min.y != size.max.y)
        {
            const double height = panel->bounds().height();
            calculate_tracking_rect(panel, &height, size.min.y, control_side::top, panel_splitter, rects);
        }

    if (side_bar& side = get_side_bar(); side.get_control()->parent())
        calculate_tracking_rect(side.get_control(), &side.width, side_bar::minimum_width, control_side::right,
                                side_bar_splitter, rects);
}

// Either may be shown smaller than it wants to be. The drag starts from what the user sees.
SP<drag_handler> edit_window::drag_tracking_rect(int id, const px_mouse_button_event_t* press)
{
    if (dialog_panel_control* panel = panels().current_panel(); panel && id == panel_splitter)
    {
        const control_size size = panel->calculate_size();
        const double dragged = std::exchange(panel->height, panel->bounds().height());
        const SP<drag_handler> drag =
            create_drag_resizer(panel, &panel->height, size.min.y, size.preferred.y, control_side::bottom, press);
        // A press alone drags nothing. A double click has its effect at once, and if that is the natural height, the
        // panel follows the font again.
        if (press->action != px_button_action_t::double_click)
            panel->height = dragged;
        else if (size.preferred.y == panel->natural_height())
            panel->height = 0;
        return drag;
    }
    if (side_bar& side = get_side_bar(); side.get_control()->parent() && id == side_bar_splitter)
    {
        side.width = side.get_control()->bounds().width();
        return create_drag_resizer(side.get_control(), &side.width, side_bar::minimum_width, side.fitting_width(),
                                   control_side::left, press);
    }
    return {};
}
