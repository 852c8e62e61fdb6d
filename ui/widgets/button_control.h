#pragma once

#include "ui/theme/themed_control.h"

#include <functional>

// A push button around its first child, if it has one. It is clicked when the left mouse button, pressed on it, is
// released on it.
class button_control : public themed_control
{
public:
    static const meta_class* class_get_class();
    const meta_class* get_class() const override { return class_get_class(); }

    // Makes or changes the caption. A child that is no plain label is left alone.
    void set_text(const std::string& text);

    // The function may remove the button. The modifiers are those of the release.
    void set_on_click(std::function<void()> function);
    void set_on_click_with_modifiers(std::function<void(unsigned)> function) { click_function = std::move(function); }
    // What a click does: the state "clicked" comes and goes, and the function runs.
    void click(unsigned modifiers);

    // The least size of the content, without the margin.
    void set_min_size(point size) { min_size = size; }
    point get_min_size() const { return min_size; }

    // Resizes the button to its smallest size, without moving it.
    void calculate_bounds();

    control_size calculate_size() override;
    void on_layout() override;
    void on_child_size_dirty(control* child) override;
    bool handle_event(const px_event_t* event) override;
    bool has_tool_tip() override { return !tool_tip_text.empty() || command_name; }
    control* get_tool_tip() override;

    std::string tool_tip_text;
    const char* command_name = nullptr; // borrowed; the tool tip names the keys that are bound to it

private:
    std::function<void(unsigned)> click_function;
    point min_size;
};
