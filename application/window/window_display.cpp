#include "application/window/window_display.h"

#include "application/pane/group_area.h"
#include "application/sheet/text_sheet.h"
#include "application/window/side_bar.h"
#include "px/menu.h"
#include "ui/settings/settings_loader.h"
#include "ui/settings/value_conversion.h"

namespace
{

constexpr std::pair<const char*, bool window_settings::*> session_keys[] = {
    { "side_bar_visible", &window_settings::side_bar_visible },
    { "show_minimap", &window_settings::show_minimap },
    { "show_tabs", &window_settings::show_tabs },
    { "show_open_files", &window_settings::show_open_files },
    { "status_bar_visible", &window_settings::status_bar_visible },
    { "menu_visible", &window_settings::menu_visible },
};

void write_settings(const window_settings& wishes, value_map* out)
{
    for (const auto& [key, part] : session_keys)
        set_child(*out, key, wishes.*part);
}

void read_settings(const value_map& in, window_settings* wishes)
{
    for (const auto& [key, part] : session_keys)
        get_child(in, key, &(wishes->*part));
}

} // namespace

window_display::window_display(control* root, group_area* groups, side_bar* side, control* status_bar,
                               settings_loader* loader)
    : root(root), groups(groups), side(side), status_bar(status_bar), loader(loader)
{}

void window_display::apply()
{
    const window_settings& wishes = current_settings();
    apply_minimap(wishes.show_minimap);
    groups->show_tabs(wishes.show_tabs);
    side->show_file_section(wishes.show_open_files);
    attach(status_bar, wishes.status_bar_visible);
    maybe_show_side_bar();
    if (px_window_t* native = root->get_px_window(); native && px_get_auto_hide_menu(native) == wishes.menu_visible)
        px_set_auto_hide_menu(native, !wishes.menu_visible);
}

void window_display::apply_minimap(bool show)
{
    if (std::exchange(minimap_shown, show) == show)
        return;
    for (const auto& members : { groups->sheets().get_sheets(), groups->sheets().get_transient_sheets() })
        for (sheet* member : members)
            as_text_sheet(member)->show_minimap(show);
}

void window_display::attach(control* part, bool attached)
{
    if (bool(part->parent()) == attached)
        return;
    // The keys must not be left to nobody.
    if (root->focused_child() == part)
        groups->get_control()->acquire_input_focus(root);
    if (attached)
        root->add_child(part);
    else
        root->remove_child(part);
    root->mark_layout_dirty();
}

void window_display::show(bool window_settings::*part, bool shown)
{
    // Named, since GCC 12 assigns to a copy when .* follows a conditional.
    window_settings& wishes = distraction_free ? distraction_free_settings : normal_settings;
    wishes.*part = shown;
    apply();
}

bool window_display::can_toggle_side_bar() const
{
    return side->has_sections();
}

void window_display::maybe_show_side_bar()
{
    attach(side->get_control(), current_settings().side_bar_visible && side->has_sections());
}

void window_display::focus_side_bar()
{
    if (side->get_control()->parent())
        side->focus();
}

void window_display::set_distraction_free_mode(bool on)
{
    if (std::exchange(distraction_free, on) == on)
        return;
    mode_layer->clear_parents();
    if (on)
        mode_layer->add_parent(loader->load_settings("Distraction Free.corvane-settings"));
    mode_layer->notify_change();
    apply();
}

void window_display::write_session(value_map* out) const
{
    value_map mode;
    write_settings(normal_settings, out);
    write_settings(distraction_free_settings, &mode);
    out->insert_or_assign("distraction_free", std::move(mode));
}

void window_display::read_session(const value_map& in)
{
    read_settings(in, &normal_settings);
    if (const value_map * mode; get_child(in, "distraction_free", &mode))
        read_settings(*mode, &distraction_free_settings);
    set_distraction_free_mode(false);
    apply();
}
