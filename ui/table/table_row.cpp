#include "ui/table/table_row.h"

#include "px/event.h"
#include "px/render_context.h"
#include "ui/control/meta_class.h"
#include "ui/control/size_change.h"
#include "ui/table/table_control.h"
#include "ui/table/table_mouse.h"
#include "ui/widgets/key_frame_animation.h"

table_row::table_row(SP<control> shown, const char* theme_class) : content(std::move(shown))
{
    set_theme_class_name(theme_class);
    add_child(content);
}

const meta_class* table_row::class_get_class()
{
    static const meta_class meta("table_row", create_property_map(), themed_control::class_get_class());
    return &meta;
}

table_control* table_row::get_table() const
{
    return dynamic_cast<table_control*>(parent());
}

rect table_row::padding() const
{
    const table_control* table = get_table();
    return table ? table->get_row_padding() : rect();
}

void table_row::leave_at(double time)
{
    leaving = true;
    animate_removal(this, time);
}

point table_row::content_size() const
{
    const point preferred = content->calculate_size().preferred;
    return { preferred.x != 0 ? preferred.x : content->bounds().width(),
             preferred.y != 0 ? preferred.y : content->bounds().height() };
}

control_size table_row::calculate_size()
{
    const rect pad = padding();
    return { .preferred = content_size() + point{ pad.x1 + pad.x2, pad.y1 + pad.y2 } };
}

void table_row::on_child_size_dirty(control*)
{
    mark_layout_dirty();
    report_size_change(this);
}

void table_row::on_layout()
{
    themed_control::on_layout();
    const rect pad = padding();
    const table_control* table = get_table();
    const point corner = table && table->fit_rows_to_width
                             ? point{ bounds().width() - pad.x2, bounds().height() - pad.y2 }
                             : point{ pad.x1, pad.y1 } + content_size();
    content->set_bounds({ pad.x1, pad.y1, corner.x, corner.y });
}

// The clip is left in force, so that it holds for the children too.
void table_row::draw(px_render_context* context, rect area)
{
    if (!find_position_animation(this, axis::vertical) && !leaving)
        clip_top = 0;
    if (clip_top != 0 && clip_top > bounds().y1)
        context->restrict_clip_rect({ 0, clip_top - bounds().y1, bounds().width(), bounds().height() });
    themed_control::draw(context, area);
}

bool table_row::handle_event(const px_event_t* event)
{
    if (event->type != px_event_type::mouse_button)
        return themed_control::handle_event(event);
    if (table_control* table = get_table(); table && event->mouse_button.action != px_button_action_t::released)
        press_table_row(table, &event->mouse_button);
    return true;
}
