#include "application/overlay/overlay_control.h"

#include "application/overlay/filter_window.h"
#include "px/dialogs.h"
#include "px/main_queue.h"
#include "ui/control/focus_path.h"
#include "ui/control/meta_class.h"
#include "ui/settings/value_conversion.h"

namespace
{

constexpr double max_share_of_height = 0.8;
constexpr double useful_height = 320; // for the field and a few rows

} // namespace

overlay_control::overlay_control() = default;

overlay_control::~overlay_control()
{
    if (content)
        content->end();
}

const meta_class* overlay_control::class_get_class()
{
    static const meta_class meta("overlay_control", {}, themed_container_control::class_get_class());
    return &meta;
}

void overlay_control::place_over(rect group, rect room)
{
    const control_size size = calculate_size();
    const double width = std::min(wanted_width(), group.width()), margin = margin_size().y;
    const double limit = std::max(group.height() * max_share_of_height, std::min(useful_height, room.height()));
    const double height = size.preferred.y <= limit || !content
                              ? size.preferred.y
                              : std::max(size.min.y, margin + content->height_for_whole_rows(limit - margin));
    const double left = group.x1 + std::floor((group.width() - width) / 2);
    // Whatever the number of rows, so that the field stays where it is while one types.
    const double top = std::min(group.y1, std::floor(room.y2 - limit));
    set_bounds({ left, top, left + std::floor(width), top + std::floor(height) });
}

void overlay_control::hide()
{
    if (!is_showing())
        return;
    const SP<control> keep = hold();
    parent()->remove_child(this);
    set_filter_window(nullptr);
    on_hidden();
}

// Not at once: the focus is still on its way, and may come back. From a dialog it does.
void overlay_control::input_focus_lost()
{
    px_set_timeout(
        [self = SP(this)] {
            const bool is_waiting = is_on_focus_path(self.get()) && px_is_dialog_open();
            if (self->get_window() && !self->has_input_focus() && !is_waiting)
                self->hide();
        },
        0);
}

void overlay_control::set_filter_window(SP<filter_window> replacement)
{
    if (const SP<filter_window> previous = std::exchange(content, std::move(replacement)))
    {
        previous->end();
        remove_child(previous.get());
    }
    if (content)
        add_child(content);
}

void overlay_control::begin_typing(const value& args)
{
    std::string text;
    get_child(args, "text", &text);
    // Leaving a list moves the caret back, and a plugin that hears of it may hide the overlay.
    const SP<filter_window> chooser = content;
    chooser->set_text(text);
    if (content == chooser)
        chooser->focus_field();
}
