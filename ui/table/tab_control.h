#pragma once

#include "ui/widgets/button_control.h"

class tabset_control;

// One tab: the control that the strip's source made for it, and a close button where there is room. It offers the
// command "context_menu".
class tab_control : public themed_control
{
public:
    explicit tab_control(SP<control> content);

    static const meta_class* class_get_class();
    const meta_class* get_class() const override { return class_get_class(); }

    // Null once the strip has dropped the tab.
    tabset_control* get_tabset() const;
    control* get_content() const { return content.get(); }
    button_control* get_close_button() const { return close_button.get(); }

    void set_selected(bool selected, bool animate) { set_state(this, state_selected, selected, animate); }

    // How much of each side's margin a narrow tab gives up.
    void set_max_margin_trim(double trim) { max_margin_trim = trim; }
    double get_max_margin_trim() const { return max_margin_trim; }

    control_size calculate_size() override;
    void on_child_size_dirty(control* child) override;
    void on_layout() override;
    bool handle_event(const px_event_t* event) override;
    void create_commands(command_list* commands) override;

private:
    rect trimmed_margin();

    const SP<control> content;
    const SP<button_control> close_button;
    double max_margin_trim = 0;
};
