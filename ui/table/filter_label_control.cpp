#include "ui/table/filter_label_control.h"

#include "base/unicode.h"
#include "ui/control/properties.h"
#include "ui/font/system_fonts.h"
#include "ui/font/texture_font.h"
#include "ui/font/texture_font_cache.h"
#include "ui/table/table_row.h"
#include "ui/widgets/elide_path.h"

#include <charconv>

namespace
{

property_map create_meta_class()
{
    using self = filter_label_control;
    property_map map = create_property_map();
    add_property<self>(&map, "fg", &self::get_fg, &self::set_fg);
    add_property<self>(&map, "match_fg", &self::get_match_fg, &self::set_match_fg);
    add_property<self>(&map, "bg", &self::get_bg, &self::set_bg);
    add_property<self>(&map, "selected_fg", &self::get_selected_fg, &self::set_selected_fg);
    add_property<self>(&map, "selected_match_fg", &self::get_selected_match_fg, &self::set_selected_match_fg);
    add_property<self>(&map, "selected_bg", &self::get_selected_bg, &self::set_selected_bg);
    return map;
}

// Calls visit(code point, whether it is matched).
template <class Visitor>
void for_each_character(const_substring text, const position_record& matched, Visitor visit)
{
    for (const char* cursor = text.begin(); cursor != text.end();)
    {
        const bool is_match = is_matched(matched, size_t(cursor - text.begin()));
        visit(next_code_point(&cursor, text.end()), is_match);
    }
}

bool is_in_selected_row(const control* c)
{
    for (; c; c = c->parent())
        if (const auto* row = dynamic_cast<const table_row*>(c))
            return row->is_selected();
    return false;
}

template <px_font_t* (*get_font)(uint32_t flags)>
SP<filter_label_control> make_label()
{
    static texture_font* const plain = find_texture_font(get_font(0));
    static texture_font* const bold = find_texture_font(get_font(px_font_bold));
    return new filter_label_control(plain, bold);
}

} // namespace

const meta_class* filter_label_control::class_get_class()
{
    static const meta_class meta("filter_label_control", create_meta_class(), control::class_get_class());
    return &meta;
}

void filter_label_control::set_font(px_font_t* plain, px_font_t* match)
{
    font = find_texture_font(plain);
    match_font = find_texture_font(match);
}

void filter_label_control::set_color(color* field, color c)
{
    if (std::exchange(*field, c) != c)
        mark_dirty();
}

void filter_label_control::calculate_bounds()
{
    const point size = calculate_size().preferred;
    set_bounds({ bounds().x1, bounds().y1, bounds().x1 + size.x, bounds().y1 + size.y });
}

void filter_label_control::set_number(int number)
{
    text = { number_text, std::to_chars(number_text, std::end(number_text), number).ptr };
    calculate_bounds();
}

control_size filter_label_control::calculate_size()
{
    double width = 0;
    for_each_character(text, matched,
                       [&](char32_t c, bool is_match) { width += (is_match ? match_font : font)->measure_glyph(c); });
    const point size = { std::ceil(width), font->line_height + 1.0 };
    return { size, size, size };
}

// Up to where the label would be cut off: by the row's padding, or by the edge of the list.
double filter_label_control::room() const
{
    return clipped_window_space_bounds().x2 - window_space_bounds().x1;
}

void filter_label_control::draw(px_render_context* context, rect)
{
    const bool selected = is_in_selected_row(this);
    const color ink = selected ? selected_fg : fg;
    const color match_ink = selected ? selected_match_fg : match_fg;

    string_buffer cost;
    position_record shown_matches = matched;
    const std::string shown =
        elide_path(text, build_cost_string(text, &cost), font, match_font, room(), &shown_matches);
    if (shown_matches.none())
        return font->draw_string(context, 0, 0, ink, shown, false);

    double x = 0;
    for_each_character(shown, shown_matches, [&](char32_t c, bool is_match) {
        texture_font* const f = is_match ? match_font : font;
        x += c == ' ' ? f->measure_glyph(c) : f->draw_glyph(context, x, 0, is_match ? match_ink : ink, c);
    });
}

SP<filter_label_control> make_filter_label()
{
    return make_label<get_system_font>();
}

SP<filter_label_control> make_large_filter_label()
{
    return make_label<get_system_large_font>();
}

SP<filter_label_control> make_monospace_filter_label()
{
    return make_label<get_system_monospace_font>();
}

SP<filter_label_control> make_large_monospace_filter_label()
{
    return make_label<get_system_large_monospace_font>();
}
