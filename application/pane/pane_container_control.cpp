#include "application/pane/pane_container_control.h"

#include "application/overlay/overlay_control.h"
#include "application/pane/pane_tabset_control.h"
#include "application/sheet/sheet_list.h"
#include "application/sheet/sheet_rows.h"
#include "px/event.h"
#include "px/render_context.h"
#include "ui/control/coordinates.h"
#include "ui/control/focus_path.h"
#include "ui/control/meta_class.h"
#include "ui/widgets/show_control.h"
#include "ui/window/window.h"

namespace
{

constexpr int overlay_z_order = -1;

// Its one child, the content of the sheet on display, fills it.
class sheet_container final : public control
{
public:
    bool want_input_focus() override { return !first_child(); }
    void on_children_changed() override { on_layout(); }

    void on_layout() override
    {
        if (first_child() && !bounds().empty())
            first_child()->set_bounds(local_bounds());
    }
};

} // namespace

pane_container_control::pane_container_control(host* owner, sheet_list* sheets, int group)
    : owner(owner), sheets(sheets), group(group), strip(new pane_tabset_control), container(new sheet_container)
{
    strip->set_handler(this);
    add_child(strip);
    add_child(container);
    container->acquire_input_focus(this);
}

pane_container_control::~pane_container_control()
{
    strip->set_handler(nullptr);
}

const meta_class* pane_container_control::class_get_class()
{
    static const meta_class meta("pane_container_control", {}, themed_control::class_get_class());
    return &meta;
}

pane_container_control* pane_container_control::around(const control* inner)
{
    for (control* above = inner->parent(); above; above = above->parent())
        if (auto* const pane = dynamic_cast<pane_container_control*>(above))
            return pane;
    return nullptr;
}

void pane_container_control::show_tabset(bool show)
{
    show_control(this, strip.get(), show);
    mark_layout_dirty();
}

tabset_control* pane_container_control::get_tabset() const
{
    return strip.get();
}

void pane_container_control::on_sheet_changed(sheet* shown)
{
    strip->refresh_tab_of(shown);
}

overlay_control* pane_container_control::lookup_overlay(const_substring name)
{
    if (const auto found = overlays.find(name.str()); found != overlays.end())
        return found->second.get();
    const SP<overlay_control> made = owner->create_overlay(name, group);
    if (made)
        overlays[name.str()] = made;
    return made.get();
}

void pane_container_control::show_overlay(overlay_control* overlay, const value& args)
{
    const SP<control> keep = hold();
    if (shown_overlay != overlay)
        hide_overlay();
    if (!overlay->is_showing())
    {
        if (get_window() && !is_on_focus_path(this))
            keys_before = innermost_focused(get_window()->get_root_control());
        overlay->set_z_order(overlay_z_order);
        add_child(overlay);
        shown_overlay = overlay;
        overlay_came_or_went();
    }
    overlay->show(args);
    mark_layout_dirty();
}

void pane_container_control::hide_overlay()
{
    if (shown_overlay)
        shown_overlay->hide();
}

// An overlay hides by leaving. Whoever had the keys before gets them back, unless the user has taken them elsewhere.
void pane_container_control::on_children_changed()
{
    if (!shown_overlay || shown_overlay->is_showing())
        return;
    shown_overlay.reset();
    overlay_came_or_went();
    const SP<control> before = std::exchange(keys_before, nullptr);
    const bool had_keys = !focused_child() && is_on_focus_path(this);
    if (had_keys && before && before->get_window())
        before->acquire_input_focus(before->get_window()->get_root_control());
    container->acquire_input_focus(this);
}

void pane_container_control::overlay_came_or_went()
{
    set_z_order(shown_overlay ? overlay_z_order : 0);
    if (parent())
        parent()->mark_layout_dirty();
}

void pane_container_control::place(rect in_grid, double whole_height)
{
    cell = in_grid;
    set_bounds(shown_overlay ? rect{ cell.x1, 0, cell.x2, whole_height } : cell);
    mark_layout_dirty();
}

rect pane_container_control::own_area() const
{
    return to_child_space(cell, origin_of(bounds()));
}

bool pane_container_control::hit_test(point local)
{
    return own_area().contains(local) || is_on_overlay(local);
}

bool pane_container_control::is_on_overlay(point local) const
{
    return shown_overlay && shown_overlay->bounds().contains(local) &&
           shown_overlay->hit_test(local - origin_of(shown_overlay->bounds()));
}

void pane_container_control::draw(px_render_context* context, rect area)
{
    context->push_state();
    context->restrict_clip_rect(own_area());
    themed_control::draw(context, area);
    context->pop_state();
}

void pane_container_control::on_layout()
{
    themed_control::on_layout();
    const rect area = own_area();
    const double strip_height = strip->parent() ? std::min(strip->calculate_size().preferred.y, area.height()) : 0;
    const double below_strip = area.y1 + strip_height;
    if (strip->parent())
        strip->set_bounds({ area.x1, area.y1, area.x2, below_strip });
    container->set_bounds({ area.x1, below_strip, area.x2, area.y2 });
    if (shown_overlay)
        shown_overlay->place_over(container->bounds(), local_bounds());
}

void pane_container_control::input_focus_gained()
{
    // Behind a dialog it has not heard that the focus goes to somebody else.
    if (shown_overlay && focused_child() != shown_overlay.get())
        shown_overlay->input_focus_lost();
    sheets->report_selected_sheet();
}

// What is typed is meant for the sheet that was asked for last, although the one before it may still be on display. So
// that comes before a key looks for the text that takes it.
bool pane_container_control::pre_handle_message(ui_message message)
{
    if (message.type() == ui_message_type::get_input_client && container->has_input_focus())
        sheets->focus_group(group);
    return themed_control::pre_handle_message(message);
}

bool pane_container_control::handle_event(const px_event_t* event)
{
    if (event->type == px_event_type::file_dropped)
    {
        sheets->focus_group(group);
        owner->open_file_or_folder(event->file_dropped.path, 0);
        return true;
    }
    const px_mouse_button_event_t& press = event->mouse_button;
    if (event->type == px_event_type::mouse_button && press.action != px_button_action_t::released &&
        container->want_input_focus() && !is_on_overlay(to_local({ press.x, press.y })))
        container->acquire_input_focus();
    return themed_control::handle_event(event);
}

void pane_container_control::on_tab_selected(int index)
{
    if (index >= 0 && !strip->is_restoring_selection())
        sheets->select_sheet(group, index);
}

void pane_container_control::on_tab_close(int index)
{
    owner->close_by_index(group, index);
}

void pane_container_control::on_tab_menu(point position, int index)
{
    sheets->handler->on_tab_menu(position, group, index);
}

void pane_container_control::on_tab_air_dropped(point position, drag_data* payload)
{
    const dragged_sheet* const drag = dragged_sheet::in(payload);
    if (drag && !sheets->handler->on_sheet_air_dropped(position, drag->dragged.get()))
        sheets->add_sheet_to_group(drag->dragged, drag->group, true, drag->index);
}

void pane_container_control::on_new_tab()
{
    sheets->handler->on_new_sheet(group);
}
