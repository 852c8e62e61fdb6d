#include "application/panel/dialog_panel_control.h"

#include "px/event.h"
#include "ui/control/meta_class.h"
#include "ui/control/size_change.h"
#include "ui/settings/value_conversion.h"

namespace
{

void collect_fields(const control* parent, std::vector<control*>* fields)
{
    for (const SP<control>& child : parent->children())
    {
        if (child->want_input_focus())
            fields->push_back(child.get());
        else
            collect_fields(child.get(), fields);
    }
}

} // namespace

const meta_class* dialog_panel_control::class_get_class()
{
    static const meta_class meta("dialog_panel_control", create_property_map(), control::class_get_class());
    return &meta;
}

bool dialog_panel_control::write_session(value_map* session)
{
    return set_child(*session, "height", height);
}

void dialog_panel_control::read_session(const value_map& session)
{
    get_child(session, "height", &height);
    height = std::max(height, 0.0);
}

control_size dialog_panel_control::calculate_size()
{
    return first_child() ? first_child()->calculate_size() : control_size{};
}

double dialog_panel_control::wanted_height()
{
    return std::max(calculate_size().min.y, height > 0 ? height : natural_height());
}

void dialog_panel_control::on_layout()
{
    if (first_child())
        first_child()->set_bounds(local_bounds());
}

void dialog_panel_control::on_child_size_dirty(control*)
{
    report_size_change(this);
}

bool dialog_panel_control::pre_handle_event(const px_event_t* event)
{
    if (event->type != px_event_type::key || event->key.key != px_key_tab)
        return false;
    if (!event->key.pressed)
        return true;

    std::vector<control*> fields;
    collect_fields(this, &fields);
    const size_t count = fields.size();
    if (count < 2)
        return false;

    const size_t focused = size_t(std::ranges::find_if(fields, &control::has_input_focus) - fields.begin()) % count;
    const size_t step = event->key.modifiers & px_modifier_shift ? count - 1 : 1;
    fields[(focused + step) % count]->acquire_input_focus();
    return true;
}
