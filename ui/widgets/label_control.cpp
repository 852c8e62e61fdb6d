#include "ui/widgets/label_control.h"

#include "px/render_context.h"
#include "ui/control/properties.h"
#include "ui/control/size_change.h"
#include "ui/widgets/fade.h"
#include "ui/widgets/tool_tip.h"

namespace
{

property_map label_properties()
{
    using self = label_control;
    property_map map = create_property_map();
    create_sub_properties<self>(&map, "font", &self::get_font, &self::get_mutable_font);
    add_property<self>(&map, "color", &self::get_color, &self::set_color);
    add_property<self>(&map, "shadow_color", &self::get_shadow_color, &self::set_shadow_color);
    add_property<self>(&map, "shadow_offset", &self::get_shadow_offset, &self::set_shadow_offset);
    return map;
}

// It takes the rules that are written for an eliding label, though "fade" and "bg" mean nothing to it.
property_map fading_label_properties()
{
    using self = fading_label_control;
    const auto always_fades = [](const self&) { return true; };
    const auto no_background = [](const self&) { return color{ 0, 0, 0, 255 }; };
    const auto ignore = [](self&, auto) {};
    property_map map = create_property_map();
    add_property<self>(&map, "fg", &self::get_color, &self::set_color);
    add_property<self>(&map, "fade", always_fades, ignore);
    add_property<self>(&map, "bg", no_background, ignore);
    return map;
}

// A shadow that is one point away fits into the room that a line has anyway.
double room_for_shadow(double offset)
{
    return offset > 0 ? std::abs(offset - 1) : 0;
}

} // namespace

const meta_class* label_control::class_get_class()
{
    static const meta_class meta("label_control", label_properties(), control::class_get_class());
    return &meta;
}

void label_control::set_text(const std::string& new_text)
{
    if (text == new_text)
        return;
    text = new_text;
    forget_size();
    report_size_change(this);
}

font_descriptor& label_control::get_mutable_font()
{
    forget_size();
    report_size_change_later(this);
    return font;
}

void label_control::set_color(color c)
{
    if (std::exchange(color_, c) != c)
        mark_dirty();
}

void label_control::set_shadow_color(color c)
{
    if (std::exchange(shadow_color, c) != c)
        mark_dirty();
}

void label_control::set_shadow_offset(point offset)
{
    if (std::exchange(shadow_offset, offset) == offset)
        return;
    forget_size();
    report_size_change(this);
}

void label_control::calculate_bounds()
{
    const point size = text_size();
    set_bounds({ bounds().x1, bounds().y1, bounds().x1 + size.x, bounds().y1 + size.y });
}

control_size label_control::calculate_size()
{
    const point size = text_size();
    return { size, size, size };
}

void label_control::draw(px_render_context* context, rect)
{
    if (text.empty())
        return;
    if (shadow_offset != point{})
        context->draw_text(font.px_font(), shadow_offset, shadow_color, text.c_str());
    context->draw_text(font.px_font(), {}, color_, text.c_str());
}

control* label_control::get_tool_tip()
{
    return make_tool_tip(tool_tip_text);
}

point label_control::text_size()
{
    if (!measured_size)
        measured_size =
            point{ std::ceil(px_measure_string(font.px_font(), text.c_str())) + room_for_shadow(shadow_offset.x),
                   std::ceil(px_font_line_height(font.px_font())) + room_for_shadow(shadow_offset.y) };
    return *measured_size;
}

void label_control::forget_size()
{
    measured_size.reset();
    mark_dirty();
}

const meta_class* fading_label_control::class_get_class()
{
    static const meta_class meta("fading_label_control", fading_label_properties(), label_control::class_get_class());
    return &meta;
}

void fading_label_control::draw(px_render_context* context, rect area)
{
    const auto paint = [&] { label_control::draw(context, area); };
    if (text_size().x <= bounds().width())
        paint();
    else
        draw_fading(context, fade_strip(context, { bounds().width(), bounds().height() }), paint);
}
