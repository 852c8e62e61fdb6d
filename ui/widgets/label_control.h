#pragma once

#include "px/color.h"
#include "ui/control/control.h"
#include "ui/font/font_descriptor.h"

#include <optional>

// One line of text, and exactly as large as that.
class label_control : public control
{
public:
    explicit label_control(std::string text) : text(std::move(text)) {}

    static const meta_class* class_get_class();
    const meta_class* get_class() const override { return class_get_class(); }

    void set_text(const std::string& new_text);
    const std::string& get_text() const { return text; }

    // The parent hears of the new size on the next turn of the main loop, when the caller has changed the font.
    font_descriptor& get_mutable_font();
    const font_descriptor& get_font() const { return font; }
    void set_color(color c);
    color get_color() const { return color_; }
    void set_shadow_color(color c);
    color get_shadow_color() const { return shadow_color; }
    // Without an offset there is no shadow.
    void set_shadow_offset(point offset);
    point get_shadow_offset() const { return shadow_offset; }

    // Resizes the label to its text, without moving it.
    void calculate_bounds();

    control_size calculate_size() override;
    void draw(px_render_context* context, rect area) override;
    bool has_tool_tip() override { return !tool_tip_text.empty(); }
    control* get_tool_tip() override;

    std::string tool_tip_text;

protected:
    point text_size();

private:
    void forget_size();

    std::string text;
    font_descriptor font;
    color color_ = { 0, 0, 0, 255 };
    color shadow_color = { 0, 0, 0, 255 };
    point shadow_offset;
    std::optional<point> measured_size;
};

// A label whose text, where it is cut off, fades into whatever lies behind it.
class fading_label_control : public label_control
{
public:
    explicit fading_label_control(std::string text = {}) : label_control(std::move(text)) {}

    static const meta_class* class_get_class();
    const meta_class* get_class() const override { return class_get_class(); }

    void draw(px_render_context* context, rect area) override;
};
