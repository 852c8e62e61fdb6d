#include "application/window/panel_host.h"

#include "application/panel/output_panel.h"
#include "application/sheet/sheet_list.h"
#include "ui/control/context_match.h"
#include "ui/settings/value_conversion.h"

namespace
{

constexpr char output_prefix[] = "output.";

void restore_panel(const value_map& sessions, const std::string& name, dialog_panel_control* panel)
{
    if (const value_map * entry; get_child(sessions, name, &entry))
        panel->read_session(*entry);
}

} // namespace

panel_host::~panel_host()
{
    for (const auto& [name, panel] : panels)
        panel->handler = nullptr;
}

void panel_host::add(const std::string& name, SP<dialog_panel_control> panel)
{
    panel->handler = handler;
    panels.emplace(name, std::move(panel));
}

dialog_panel_control* panel_host::lookup(const_substring name) const
{
    const auto found = panels.find(name.str());
    return found == panels.end() ? nullptr : found->second.get();
}

output_panel* panel_host::get_output_panel(const_substring name)
{
    const std::string key = output_prefix + name.str();
    if (dialog_panel_control* known = lookup(key))
        return static_cast<output_panel*>(known);

    const auto configure = [this](zuradev_text_control* text) {
        if (configure_output)
            configure_output(text);
    };
    const auto made = make_sp<output_panel>(configure, loader);
    restore_panel(output_panel_sessions, key, made.get());
    add(key, made);
    return made.get();
}

bool panel_host::has_keys(const dialog_panel_control* panel) const
{
    return panel && panel == current && root->focused_child() == panel;
}

bool panel_host::would_hide(const dialog_panel_control* panel, const value& args) const
{
    bool toggle = false;
    return has_keys(panel) && get_child(args, "toggle", &toggle) && toggle;
}

void panel_host::show(dialog_panel_control* panel, const value& args)
{
    if (!panel)
        return;
    if (would_hide(panel, args))
        hide(false);
    else if (has_keys(panel))
        panel->show_again(args);
    else if (panel == current)
        panel->show(sheets->get_selected_sheet(true), args);
    else
        switch_to(panel, args);
}

void panel_host::switch_to(dialog_panel_control* panel, const value& args)
{
    if (dialog_panel_control* previous = std::exchange(current, panel))
    {
        root->remove_child(previous);
        previous->give_way(panel);
    }
    // A plugin that hears of the keys that went may have shown another, or hidden this one.
    if (current != panel)
        return;
    if (!panel->parent())
        root->add_child(panel);
    panel->show(sheets->get_selected_sheet(true), args);
    root->mark_layout_dirty();

    // One that only shows text has not taken over the keys of the one before it.
    if (!root->focused_child())
        sheets->focus_group(sheets->selected_group());
}

void panel_host::hide(bool cancel)
{
    // What the panel does next may come back here.
    dialog_panel_control* const leaving = std::exchange(current, nullptr);
    if (!leaving)
        return;
    if (cancel)
        leaving->cancel();
    leaving->hide();
    if (leaving != current)
        root->remove_child(leaving);
    root->mark_layout_dirty();
    sheets->focus_group(sheets->selected_group());
}

bool panel_host::query_context(const context_match& condition) const
{
    if (condition.key == "panel_visible")
        return condition.holds_for(current != nullptr);
    if (condition.key == "panel_has_focus")
        return condition.holds_for(current && current->has_input_focus());
    if (condition.key != "panel" || !condition.operand.is_string())
        return false;
    const bool same = lookup(condition.operand.as_string()) == current;
    return condition.op == (same ? context_operator::equal : context_operator::not_equal);
}

void panel_host::write_session(value_map* out) const
{
    for (const auto& [name, panel] : panels)
        if (value_map entry; panel->write_session(&entry))
            out->insert_or_assign(name, std::move(entry));
    for (const auto& [name, entry] : output_panel_sessions)
        if (!panels.contains(name))
            out->insert_or_assign(name, entry);
}

void panel_host::read_session(const value_map& in)
{
    output_panel_sessions.clear();
    for (const auto& [key, entry] : in)
        if (key.starts_with(output_prefix))
            output_panel_sessions.emplace(key, entry);
    for (const auto& [name, panel] : panels)
        restore_panel(in, name, panel.get());
}
