#pragma once

#include "px/color.h"
#include "px/geometry.h"
#include "ui/control/property_owner.h"

class control;
class px_render_context;

// One layer of a control's look: a tinted texture whose corners keep their size while the rest is stretched.
class texture_box : public property_owner
{
public:
    // Every change has the owner, if there is one, painted again.
    explicit texture_box(control* owner = nullptr) : owner(owner) {}
    texture_box(const texture_box&) = delete;
    texture_box& operator=(const texture_box&) = delete;
    ~texture_box();

    static const meta_class* class_get_class();

    // Takes a reference. With 0 the box is a plain area in its tint.
    void set_texture(unsigned id);
    void set_tint(color c) { change(&tint, c); }
    // A box is invisible until this is set.
    void set_opacity(float share) { change(&opacity, share); }
    // The left, top, right and bottom border, which are not stretched.
    void set_inner_margin(rect borders) { change(&inner_margin, borders); }
    void set_draw_center(bool draw) { change(&draw_center, draw); }
    // Tiles the whole texture, from the window's origin.
    void set_repeat(bool tile) { change(&repeat, tile); }

    unsigned get_texture() const { return texture; }
    color get_tint() const { return tint; }
    float get_opacity() const { return opacity; }
    rect get_inner_margin() const { return inner_margin; }
    bool get_draw_center() const { return draw_center; }
    bool get_repeat() const { return repeat; }

    // Draws nothing into an area that is smaller than the borders. The fade multiplies the opacity.
    void draw(px_render_context* context, rect area, float fade = 1) const;

private:
    template <class T>
    void change(T* field, T wanted)
    {
        if (*field == wanted)
            return;
        *field = wanted;
        mark_owner_dirty();
    }

    void mark_owner_dirty();

    control* const owner;
    unsigned texture = 0;
    color tint = opaque_white;
    float opacity = 0;
    rect inner_margin;
    bool draw_center = true;
    bool repeat = false;
};
