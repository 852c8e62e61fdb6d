#include "zuradev/ui/control/text_entry.h"

#include "ui/control/meta_class.h"
#include "ui/control/size_change.h"
#include "zuradev/ui/control/text_control.h"
#include "zuradev/ui/text/editing/show_in_view.h"
#include "zuradev/ui/text/view/text_buffer_view.h"

text_line_control::text_line_control(SP<zuradev_text_control> content) : frame_content(std::move(content))
{
    frame_content->view->addSettingsChangedCallback(this, [this] { calculate_tint(); });
    calculate_tint();
}

text_line_control::~text_line_control()
{
    frame_content->view->clearCallbacksByTag(this);
}

const meta_class* text_line_control::class_get_class()
{
    static const meta_class meta("text_line_control", create_property_map(),
                                 themed_container_control::class_get_class());
    return &meta;
}

double text_line_control::height_of_one_line() const
{
    return std::ceil(frame_content->view->lineHeight()) + margin_size().y;
}

void text_line_control::on_layout()
{
    themed_container_control::on_layout();
    if (!first_child())
        return;
    rect room = content_bounds();
    const double line = std::ceil(frame_content->view->lineHeight()), spare = room.height() - line;
    if (spare > 0 && spare < line)
    {
        room.y1 += std::floor(spare / 2);
        room.y2 = room.y1 + line;
        first_child()->set_bounds(room);
    }
    first_child()->update_layout();
    translateViewToShowSelection(frame_content->view, false);
}

void text_line_control::on_child_size_dirty(control*)
{
    request_layout_and_report(this);
}

bool text_line_control::handle_message(ui_message message)
{
    switch (message.type())
    {
    case ui_message_type::calculate_cursor:
    case ui_message_type::sys_drag_query:
    case ui_message_type::sys_drag_enter:
    case ui_message_type::sys_drag_motion:
    case ui_message_type::sys_drag_exit:
    case ui_message_type::sys_drag_accept: return frame_content->handle_message(message);
    default: return themed_container_control::handle_message(message);
    }
}

command* text_line_control::find_command(const_substring name)
{
    return frame_content->find_command(name);
}

void text_line_control::calculate_tint()
{
    set_tint(color(frame_content->view->style().background));
}

SP<scroll_area_control> wrap_with_scroll_area(const SP<zuradev_text_control>& text)
{
    auto area = make_sp<scroll_area_control>(text, text.get());
    area->stick_to_top = false;
    area->stick_to_bottom = false;
    area->show_scroll_bars = false;
    return area;
}

SP<text_line_control> wrap_with_text_entry(const SP<zuradev_text_control>& text)
{
    auto frame = make_sp<text_line_control>(text);
    frame->add_child(wrap_with_scroll_area(text));
    return frame;
}
