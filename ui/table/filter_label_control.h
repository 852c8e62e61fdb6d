#pragma once

#include "px/color.h"
#include "ui/control/control.h"
#include "ui/filter/filter_util.h"

class texture_font;
struct px_font_t;

// A line of text in a row of a filtered list. What the filter matched stands out, and a text that is too long for the
// list is shortened from the inside.
class filter_label_control final : public control
{
public:
    filter_label_control(texture_font* font, texture_font* match_font) : font(font), match_font(match_font) {}

    static const meta_class* class_get_class();
    const meta_class* get_class() const override { return class_get_class(); }

    // The caller may destroy both afterwards.
    void set_font(px_font_t* plain, px_font_t* match);

    // The owner sets these, and then has the bounds calculated.
    const_substring text; // borrowed
    position_record matched;
    // Resizes the label to its preferred size, without moving it.
    void calculate_bounds();
    // Shows the number, and calculates the bounds.
    void set_number(int number);

    // What the theme sets. The backgrounds are not painted.
    void set_fg(color c) { set_color(&fg, c); }
    color get_fg() const { return fg; }
    void set_match_fg(color c) { set_color(&match_fg, c); }
    color get_match_fg() const { return match_fg; }
    void set_bg(color c) { set_color(&bg, c); }
    color get_bg() const { return bg; }
    void set_selected_fg(color c) { set_color(&selected_fg, c); }
    color get_selected_fg() const { return selected_fg; }
    void set_selected_match_fg(color c) { set_color(&selected_match_fg, c); }
    color get_selected_match_fg() const { return selected_match_fg; }
    void set_selected_bg(color c) { set_color(&selected_bg, c); }
    color get_selected_bg() const { return selected_bg; }

    control_size calculate_size() override;
    void draw(px_render_context* context, rect area) override;

private:
    void set_color(color* field, color c);
    double room() const;

    texture_font* font;
    texture_font* match_font;
    char number_text[16] = {};
    color fg = { 0, 0, 0, 255 };
    color match_fg = fg;
    color bg = opaque_white;
    color selected_fg = fg;
    color selected_match_fg = fg;
    color selected_bg = bg;
};

// These make labels in the fonts of the interface, with matches in bold.
SP<filter_label_control> make_filter_label();
SP<filter_label_control> make_large_filter_label();
SP<filter_label_control> make_monospace_filter_label();
SP<filter_label_control> make_large_monospace_filter_label();
