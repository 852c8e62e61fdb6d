#include "ui/widgets/icon_buttons.h"

#include "ui/control/meta_class.h"
#include "ui/control/size_change.h"

const meta_class* icon_button_control::class_get_class()
{
    static const meta_class meta("icon_button_control", {}, button_control::class_get_class());
    return &meta;
}

void icon_button_control::set_flags(bool first, bool last)
{
    set_state(this, state_left, first, true);
    set_state(this, state_right, last, true);
}

icon_toggle_button_control::icon_toggle_button_control(observable<bool>* flag)
    : flag(flag), flag_observer([this] { flag_changed(); })
{
    flag_observer.watch(flag);
    flag_changed();
    set_on_click([this] { on_click(); });
}

void icon_toggle_button_control::flag_changed()
{
    set_state(this, state_selected, flag->get(), true);
}

const meta_class* icon_button_panel::class_get_class()
{
    static const meta_class meta("icon_button_panel", {}, control::class_get_class());
    return &meta;
}

void icon_button_panel::add_button(const char* icon_class, std::function<void()> on_click)
{
    const auto button = make_sp<icon_button_control>();
    button->set_on_click(std::move(on_click));
    add_control(icon_class, button);
}

void icon_button_panel::add_toggle_button(const char* icon_class, observable<bool>* flag, const char* tool_tip,
                                          const char* command)
{
    const auto button = make_sp<icon_toggle_button_control>(flag);
    button->tool_tip_text = tool_tip ? tool_tip : "";
    button->command_name = command;
    add_control(icon_class, button);
}

void icon_button_panel::add_control(const char* icon_class, SP<icon_button_control> button)
{
    const auto icon = make_sp<themed_control>();
    icon->set_theme_class_name(icon_class);
    button->add_child(icon);
    add_child(button);
    for (const SP<control>& child : children())
        if (auto* each = dynamic_cast<icon_button_control*>(child.get()))
            each->set_flags(child == children().front(), child == children().back());
    on_child_size_dirty(button.get());
}

control_size icon_button_panel::calculate_size()
{
    point size;
    for (const SP<control>& child : children())
    {
        const point preferred = child->calculate_size().preferred;
        size = { size.x + preferred.x, std::max(size.y, preferred.y) };
    }
    return { size, size, size };
}

void icon_button_panel::on_layout()
{
    double x = 0;
    for (const SP<control>& child : children())
    {
        const point size = child->calculate_size().preferred;
        child->set_bounds({ x, 0, x + size.x, size.y });
        x += size.x;
    }
}

void icon_button_panel::on_child_size_dirty(control*)
{
    request_layout_and_report(this);
}
