// Buttons that show a picture of the theme's, such as the options of a search, and the row in which they stand.
#pragma once

#include "ui/model/observable.h"
#include "ui/widgets/button_control.h"

class icon_button_control : public button_control
{
public:
    static const meta_class* class_get_class();
    const meta_class* get_class() const override { return class_get_class(); }

    // Its place in the row, as the states "left" and "right".
    void set_flags(bool first, bool last);
};

// Is "selected" while a flag is set, and turns the flag over when clicked.
class icon_toggle_button_control : public icon_button_control
{
public:
    // The flag is borrowed.
    explicit icon_toggle_button_control(observable<bool>* flag);

private:
    void flag_changed();
    void on_click() { flag->set(!flag->get()); }

    observable<bool>* const flag;
    observer flag_observer;
};

// Icon buttons from left to right, each at its preferred size. Class names and commands are borrowed.
class icon_button_panel : public control
{
public:
    static const meta_class* class_get_class();
    const meta_class* get_class() const override { return class_get_class(); }

    void add_button(const char* icon_class, std::function<void()> on_click);
    // The tool tip and the command may be null.
    void add_toggle_button(const char* icon_class, observable<bool>* flag, const char* tool_tip, const char* command);
    // Gives the button a child of that theme class as its picture.
    void add_control(const char* icon_class, SP<icon_button_control> button);

    control_size calculate_size() override;
    void on_layout() override;
    void on_child_size_dirty(control* child) override;
};
