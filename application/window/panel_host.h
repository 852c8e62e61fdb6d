#pragma once

#include "application/panel/dialog_panel_control.h"

#include <functional>

class output_panel;
class settings_loader;
class sheet_list;
class zuradev_text_control;

// The bottom panels of a window, by name. The one that is shown is a child of the window's root.
class panel_host
{
public:
    // All are borrowed.
    panel_host(control* root, class dialog_panel_control::handler* handler, sheet_list* sheets, settings_loader* loader)
        : root(root), handler(handler), sheets(sheets), loader(loader)
    {}
    ~panel_host();

    void add(const std::string& name, SP<dialog_panel_control> panel);

    // Both may be null.
    dialog_panel_control* lookup(const_substring name) const;
    dialog_panel_control* current_panel() const { return current; }

    // Makes the panel on first use, as the session had it.
    output_panel* get_output_panel(const_substring name);

    // Called with the text of each output panel when that is made, and at every change of its settings.
    std::function<void(zuradev_text_control*)> configure_output;

    // With "toggle" among the arguments, a panel that is shown and has the focus is hidden.
    void show(dialog_panel_control* panel, const value& args);
    // Whether that call would hide the panel.
    bool would_hide(const dialog_panel_control* panel, const value& args) const;

    // Hides the panel, and gives the focus back to the groups.
    void hide(bool cancel);

    // The answer for the keys "panel", "panel_visible" and "panel_has_focus"; false for any other.
    bool query_context(const context_match& condition) const;

    // An entry under each panel's name.
    void write_session(value_map* out) const;
    void read_session(const value_map& in);

private:
    bool has_keys(const dialog_panel_control* panel) const;
    void switch_to(dialog_panel_control* panel, const value& args);

    control* const root;
    class dialog_panel_control::handler* const handler;
    sheet_list* const sheets;
    settings_loader* const loader;

    std::map<std::string, SP<dialog_panel_control>> panels;
    dialog_panel_control* current = nullptr;
    value_map output_panel_sessions; // also of those that this run never makes
};
