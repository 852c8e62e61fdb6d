#include "zuradev/ui/completion/completion_popup.h"

#include "ui/control/coordinates.h"
#include "ui/table/table_control.h"
#include "ui/theme/themed_container_control.h"
#include "ui/window/nearest_screen.h"
#include "ui/window/window_timer.h"
#include "zuradev/ui/completion/custom_scroll_area_control.h"
#include "zuradev/ui/control/text_control.h"
#include "zuradev/ui/control/text_geometry.h"
#include "zuradev/ui/text/editing/show_in_view.h"
#include "zuradev/ui/text/selection/selection_set.h"
#include "zuradev/ui/text/view/text_buffer_view.h"

namespace
{

constexpr double gap_right_of_caret = 4;
constexpr point initial_size = { 100, 10 };
constexpr uint32_t popup_flags = px_window_borderless | px_window_popup | px_window_secondary;

SP<control> frame_around(table_control* table)
{
    const auto area = make_sp<custom_scroll_area_control>(table, table);
    area->smooth_scrolling = false;
    return new themed_container_control("popup_control", area);
}

} // namespace

point popup_placement::window_position_for_size(point size, point caret, double line_height,
                                                const std::vector<px_screen_t>& screens)
{
    const point below = { caret.x + gap_right_of_caret, caret.y + line_height };
    if (screens.empty())
        return below;

    const rect screen = nearest_rect_to_point(screens, caret);
    const double above = caret.y - size.y;
    placed_above = placed_above ? above >= screen.y1 : below.y > screen.y2 - size.y;
    return { std::min(std::max(screen.x1, below.x), screen.x2 - size.x), placed_above ? above : below.y };
}

completion_popup::completion_popup(zuradev_text_control* text_control, table_control* table)
    : text_control(text_control), root(frame_around(table))
{
    if (!text_control->get_px_window())
        return;
    popup = window::create(text_control->get_window(), initial_size.x, initial_size.y, "", popup_flags, root,
                           text_control->get_theme());
    if (!popup)
        return;
    popup->set_handler(this);

    // Only a layout makes the rows, whose height the size depends on.
    point size = preferred_size();
    root->set_bounds({ 0, 0, size.x, size.y });
    root->update_layout();
    size = preferred_size();
    px_set_window_size(popup->px_window(), size.x, size.y);

    const SP<TextBufferView>& view = text_control->view;
    const int64_t caret = view->selectionSet().back().b;
    translateViewToShowPoint(view, caret, false);
    caret_point = view->pointToView(caret);

    const rect frame = frame_for_size(size);
    px_set_window_position(popup->px_window(), { frame.x1, frame.y1 }, false);
    px_show_window_without_focus(popup->px_window());
}

completion_popup::~completion_popup()
{
    // The window lasts until the next turn, but the texts that its rows show go now.
    root->remove_child(root->first_child());
    if (!popup)
        return;
    popup->set_handler(nullptr);
    px_hide_window(popup->px_window());
    popup->close();
}

bool completion_popup::update_position()
{
    if (!popup || !text_control->get_px_window())
        return false;

    // A popup below the last visible line begins where the control ends.
    rect visible =
        to_parent_space(text_control->clipped_window_space_bounds(), px_window_position(text_control->get_px_window()));
    visible.y2 += 1;

    const bool resize = std::exchange(size_dirty, false);
    const rect frame = frame_for_size(resize ? preferred_size() : px_window_size(popup->px_window()));
    if (!intersects(frame, visible))
        return false;

    // A new size lays the popup out, which must wait until the painting is over.
    const auto set_frame = [shown = popup, frame] {
        if (shown->px_window())
            px_set_widow_frame(shown->px_window(), frame);
    };
    if (resize)
        set_window_timeout(*popup, set_frame, 0);
    else if (const point position{ frame.x1, frame.y1 }; position != px_window_position(popup->px_window()))
        px_set_window_position(popup->px_window(), position, false);
    return true;
}

point completion_popup::preferred_size() const
{
    return root->calculate_size().preferred;
}

rect completion_popup::frame_for_size(point size)
{
    const SP<TextBufferView>& view = text_control->view;
    // While the text scrolls, the popup stands where that will end.
    const point in_text = view->viewToScreen(caret_point) + view->renderTranslation() - view->translation();
    const point caret = px_window_position(text_control->get_px_window()) + text_control->text_origin() +
                        point{ std::floor(in_text.x), std::floor(in_text.y - calc_room_above_text(view)) };
    const point corner =
        placement.window_position_for_size(size, caret, std::floor(view->lineHeight()), px_screen_geometry());
    return { corner.x, corner.y, corner.x + size.x, corner.y + size.y };
}
