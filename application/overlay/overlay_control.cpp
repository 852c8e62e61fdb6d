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

void overlay_control::place_within(rect area)
{
    const control_size size = calculate_size();
    const double width = std::min(wanted_width(), area.width());
    const double limit = area.height() * max_share_of_height, margin = margin_size().y;
    const double height = size.preferred.y <= limit || !content
                              ? size.preferred.y
                              : std::max(size.min.y, margin + content->height_for_whole_rows(limit - margin));
    const double left = area.x1 + std::floor((area.width() - width) / 2);
    set_bounds({ left, area.y1, left + std::floor(width), area.y1 + std::floor(height) });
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
