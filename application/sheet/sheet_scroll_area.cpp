#include "application/sheet/sheet_scroll_area.h"

#include "application/sheet/text_sheet.h"
#include "ui/control/function_command.h"
#include "zuradev/ui/control/text_control.h"

sheet_scroll_area::sheet_scroll_area(text_sheet* owner, zuradev_text_control* text)
    : scroll_area_control(text, text), owner(owner)
{
    stick_to_top = stick_to_bottom = false;
    always_show_vertical_bar = true;
}

void sheet_scroll_area::scroll_when_laid_out(std::function<void()> scroll)
{
    if (laid_out)
        scroll();
    else
        waiting_scroll = std::move(scroll);
}

void sheet_scroll_area::scroll_to(point position, bool animate, bool clamp)
{
    // A sheet that is not on display has nothing to show of an animation, and no clock for it.
    animate = animate && laid_out && get_window();
    // Till then the font may change.
    const double line_height = get_step_size().y;
    scroll_when_laid_out([=, this] {
        const double y = std::round(position.y * get_step_size().y / line_height);
        scroll_area_control::scroll_to({ position.x, y }, animate, clamp);
    });
}

void sheet_scroll_area::on_layout()
{
    if (bounds().empty())
        return;
    const std::function<void()> scroll = std::exchange(waiting_scroll, nullptr);
    const bool first = !std::exchange(laid_out, true);
    scroll_area_control::on_layout();
    if (!first || !scroll)
        return;

    // The first picture is to show the place, not the way there.
    const bool smooth = std::exchange(smooth_scrolling, false);
    scroll();
    smooth_scrolling = smooth;
}

void sheet_scroll_area::create_commands(command_list* commands)
{
    const auto has_owner = [this](const value&) { return owner != nullptr; };
    add_command(
        commands, "save", [this](const value&) { owner->save(get_px_window()); }, has_owner);
    add_command(
        commands, "save_as", [this](const value&) { owner->save_as(get_px_window()); }, has_owner);
}
