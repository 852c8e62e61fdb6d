#include "ui/widgets/eliding_label_control.h"

#include "ui/control/properties.h"
#include "ui/control/size_change.h"
#include "ui/font/texture_font.h"
#include "ui/font/texture_font_cache.h"
#include "ui/widgets/elide_path.h"
#include "ui/widgets/fade.h"
#include "ui/widgets/tool_tip.h"

namespace
{

property_map create_meta_class()
{
    using self = eliding_label_control;
    property_map map = create_property_map();
    create_sub_properties<self>(&map, "font", &self::get_font, &self::get_mutable_font);
    add_property<self>(&map, "fg", &self::get_fg, &self::set_fg);
    add_property<self>(&map, "bg", &self::get_bg, &self::set_bg);
    add_property<self>(&map, "fade", &self::get_fade, &self::set_fade);
    return map;
}

std::string elided(const std::string& path, texture_font* font, double width)
{
    string_buffer costs;
    position_record none;
    return elide_path(path, build_cost_string(path, &costs), font, font, width, &none);
}

} // namespace

const meta_class* eliding_label_control::class_get_class()
{
    static const meta_class meta("eliding_label_control", create_meta_class(), control::class_get_class());
    return &meta;
}

void eliding_label_control::set_text(const_substring path)
{
    text = path.str();
    measured_size.reset();
}

font_descriptor& eliding_label_control::get_mutable_font()
{
    cached_texture_font = nullptr;
    measured_size.reset();
    mark_dirty();
    report_size_change_later(this);
    return font;
}

control_size eliding_label_control::calculate_size()
{
    return { .preferred = text_size() };
}

void eliding_label_control::draw(px_render_context* context, rect)
{
    const point room{ bounds().width(), bounds().height() };
    const bool is_cut = text_size().x > room.x;
    glyphs()->draw_string(context, 0, 0, fg, is_cut && !fade ? elided(text, glyphs(), room.x) : text, false);
    if (!is_cut || !fade)
        return;
    const rect strip = fade_strip(context, room);
    blend_horizontal_gradient(context, strip, { bg.r, bg.g, bg.b, fade_start_alpha }, { bg.r, bg.g, bg.b, 255 },
                              int(strip.width()));
}

control* eliding_label_control::get_tool_tip()
{
    return make_tool_tip(tool_tip_text);
}

texture_font* eliding_label_control::glyphs()
{
    if (!cached_texture_font)
        cached_texture_font = find_texture_font(font.px_font());
    return cached_texture_font;
}

point eliding_label_control::text_size()
{
    if (!measured_size)
        measured_size = point{ std::ceil(glyphs()->measure_string(text)), double(glyphs()->line_height) };
    return *measured_size;
}
