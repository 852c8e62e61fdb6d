#include "ui/theme/themed_control.h"

#include "base/numeric.h"
#include "ui/control/properties.h"
#include "ui/control/size_change.h"
#include "ui/theme/blur.h"
#include "ui/theme/hit_test_mask.h"
#include "ui/theme/offscreen_image.h"

namespace
{

property_map create_meta_class()
{
    using self = themed_control;
    property_map map = create_property_map();
    for (int i = 0; i < self::layer_count; i++)
        create_sub_properties<self>(
            &map, "layer" + std::to_string(i), [i](const self& c) -> auto& { return c.get_layer(i); },
            [i](self & c) -> auto& { return c.get_mutable_layer(i); });
    add_property<self>(&map, "content_margin", &self::get_content_margin, &self::set_content_margin);
    add_property<self>(&map, "hit_test_level", &self::get_hit_test_level, &self::set_hit_test_level);
    add_property<self>(&map, "blur", &self::get_blur, &self::set_blur);
    add_property<self>(&map, "tint_index", &self::get_tint_index, &self::set_tint_index);
    add_property<self>(&map, "tint_modifier", &self::get_tint_modifier, &self::set_tint_modifier);
    return map;
}

color modified(color tint, color modifier)
{
    const float share = modifier.a / 255.f;
    const auto mix = [share](uint8_t own, uint8_t other) {
        return truncate_to<uint8_t>((other / 255.f * share + own / 255.f * (1 - share)) * 255);
    };
    return { mix(tint.r, modifier.r), mix(tint.g, modifier.g), mix(tint.b, modifier.b), tint.a };
}

} // namespace

themed_control::themed_control() : layers{ texture_box(this), texture_box(this), texture_box(this), texture_box(this) }
{}

themed_control::~themed_control() = default;

const meta_class* themed_control::class_get_class()
{
    static const meta_class meta("themed_control", create_meta_class(), control::class_get_class());
    return &meta;
}

void themed_control::set_opacity(float share)
{
    if (std::exchange(opacity, share) != share)
        mark_dirty();
}

void themed_control::set_tint(color c)
{
    if (std::exchange(tint, c) == c)
        return;
    update_color_attributes(this, to_fcolor(c));
    apply_tint();
}

void themed_control::set_content_margin(rect margin)
{
    if (std::exchange(content_margin, margin) == margin)
        return;
    mark_layout_dirty();
    report_size_change(this);
}

void themed_control::set_blur(bool on)
{
    if (std::exchange(blur, on) != on)
        mark_dirty();
}

void themed_control::set_tint_index(int index)
{
    if (std::exchange(tint_index, index) != index)
        apply_tint();
}

void themed_control::set_tint_modifier(color c)
{
    if (std::exchange(tint_modifier, c) != c)
        apply_tint();
}

point themed_control::margin_size() const
{
    return { content_margin.x1 + content_margin.x2, content_margin.y1 + content_margin.y2 };
}

rect themed_control::content_bounds() const
{
    return { content_margin.x1, content_margin.y1, bounds().width() - content_margin.x2,
             bounds().height() - content_margin.y2 };
}

control_size themed_control::calculate_size()
{
    return { .min = margin_size(), .preferred = margin_size() };
}

void themed_control::on_layout()
{
    mask.reset();
}

void themed_control::on_window_changed()
{
    control::on_window_changed();
    apply_tint();
}

void themed_control::draw(px_render_context* context, rect area)
{
    if (opacity == 0)
        return;
    if (!blur)
        return draw_layers(context);

    const double scale = context->dpi_scale_factor();
    const offscreen_image image({ truncate_to<int>(std::ceil(bounds().width()) * scale),
                                  truncate_to<int>(std::ceil(bounds().height()) * scale) },
                                scale);
    if (!image.context())
        return draw_layers(context);
    draw_layers(image.context());
    composite_over_blur(context, area, image.pixels());
}

bool themed_control::hit_test(point local)
{
    if (!(hit_test_level > 0))
        return true;
    if (!mask || !mask->fits(this))
        mask = std::make_unique<hit_test_mask>(this);
    return mask->reaches(this, local, hit_test_level);
}

bool themed_control::mouse_enter()
{
    add_state(state_hover, true);
    return true;
}

bool themed_control::mouse_exit()
{
    remove_state(state_hover, true);
    return true;
}

void themed_control::apply_tint()
{
    if (tint_index >= 0 && tint_index < layer_count)
        layers[tint_index].set_tint(modified(tint, tint_modifier));
}

void themed_control::draw_layers(px_render_context* context) const
{
    for (const texture_box& layer : layers)
        layer.draw(context, local_bounds(), opacity);
}
