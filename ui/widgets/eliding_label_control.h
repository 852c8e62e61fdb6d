#pragma once

#include "px/color.h"
#include "ui/control/control.h"
#include "ui/font/font_descriptor.h"

#include <optional>

class texture_font;

// A path that may get less room than it needs. It then loses its middle or, with "fade", its end fades into "bg".
class eliding_label_control : public control
{
public:
    static const meta_class* class_get_class();
    const meta_class* get_class() const override { return class_get_class(); }

    // The owner asks for the repaint and the layout.
    void set_text(const_substring path);
    const std::string& get_text() const { return text; }

    // The parent hears of the new size on the next turn of the main loop, when the caller has changed the font.
    font_descriptor& get_mutable_font();
    const font_descriptor& get_font() const { return font; }
    void set_fg(color c) { fg = c; }
    color get_fg() const { return fg; }
    void set_bg(color c) { bg = c; }
    color get_bg() const { return bg; }
    void set_fade(bool on) { fade = on; }
    bool get_fade() const { return fade; }

    control_size calculate_size() override;
    void draw(px_render_context* context, rect area) override;
    bool has_tool_tip() override { return !tool_tip_text.empty(); }
    control* get_tool_tip() override;

    std::string tool_tip_text;

private:
    texture_font* glyphs();
    point text_size();

    std::string text;
    font_descriptor font;
    color fg = { 0, 0, 0, 255 };
    color bg = opaque_white;
    bool fade = false;
    texture_font* cached_texture_font = nullptr;
    std::optional<point> measured_size;
};
