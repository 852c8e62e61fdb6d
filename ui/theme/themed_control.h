#pragma once

#include "ui/control/control.h"
#include "ui/theme/states.h"
#include "ui/theme/texture_box.h"

#include <array>

class hit_test_mask;

// The base of nearly all that is seen: a control that draws four layers, which the theme describes, and is in the
// state "hover" under the pointer. A class that overrides on_layout or on_window_changed calls this one's too.
class themed_control : public control
{
public:
    static constexpr int layer_count = 4;

    themed_control();
    ~themed_control() override;

    static const meta_class* class_get_class();
    const meta_class* get_class() const override { return class_get_class(); }

    // What the program sets.

    // Fades all layers, but not the children.
    void set_opacity(float share);
    float get_opacity() const { return opacity; }
    // A colour that is not the theme's to know, such as a document's. It also sets the file state of its brightness.
    void set_tint(color c);
    color get_tint() const { return tint; }

    // What the theme sets.

    // Layer 0 lies at the back.
    const texture_box& get_layer(int index) const { return layers[index]; }
    texture_box& get_mutable_layer(int index) { return layers[index]; }
    // The room left, above, right and below the content.
    void set_content_margin(rect margin);
    rect get_content_margin() const { return content_margin; }
    // The pointer falls through where the layers are less opaque than this.
    void set_hit_test_level(float level) { hit_test_level = level; }
    float get_hit_test_level() const { return hit_test_level; }
    // Blurs what lies behind the control.
    void set_blur(bool on);
    bool get_blur() const { return blur; }
    // The layer that takes the tint; -1 for none.
    void set_tint_index(int index);
    int get_tint_index() const { return tint_index; }
    // A colour that is mixed into the tint, by its alpha.
    void set_tint_modifier(color c);
    color get_tint_modifier() const { return tint_modifier; }

    // What the content margin adds to a size, and what it leaves of the control.
    point margin_size() const;
    rect content_bounds() const;

    control_size calculate_size() override;
    void on_layout() override;
    void on_window_changed() override;
    void draw(px_render_context* context, rect area) override;
    bool hit_test(point local) override;
    bool mouse_enter() override;
    bool mouse_exit() override;

private:
    void apply_tint();
    void draw_layers(px_render_context* context) const;

    std::array<texture_box, layer_count> layers;
    rect content_margin;
    float opacity = 1;
    float hit_test_level = 0;
    std::unique_ptr<hit_test_mask> mask; // from the first hit test after a layout on
    bool blur = false;
    int tint_index = -1;
    color tint = { 255, 255, 255, 0 };
    color tint_modifier;
};
