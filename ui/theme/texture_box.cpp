#include "ui/theme/texture_box.h"

#include "base/numeric.h"
#include "px/render_context.h"
#include "ui/control/control.h"
#include "ui/control/properties.h"

namespace
{

enum class rounding
{
    up = 1,
    down = 2,
};

point round_point(point p, rounding y_mode, rounding x_mode)
{
    const auto round = [](double x, rounding mode) { return mode == rounding::up ? std::ceil(x) : std::floor(x); };
    return { round(p.x, x_mode), round(p.y, y_mode) };
}

// The lines that cut a box into nine cells: x and y of each are independent.
struct cell_edges
{
    rect cell(int row, int column) const { return { at[column].x, at[row].y, at[column + 1].x, at[row + 1].y }; }

    point at[4];
};

cell_edges cut(rect area, rect borders)
{
    const point start{ area.x1, area.y1 }, end{ area.x2, area.y2 };
    return { { start, start + point{ borders.x1, borders.y1 }, end - point{ borders.x2, borders.y2 }, end } };
}

// Cells that meet inside a pixel would show a seam, so the borders grow to whole points, in the box and in the texture
// alike. The context's origin lies on a whole point.
void draw_cells(px_render_context* context, rect area, fill_mode fill, rect borders, bool with_center)
{
    cell_edges to = cut(area, borders);
    cell_edges from = cut(fill.source, borders);
    const point first = round_point(to.at[1], rounding::up, rounding::up);
    const point second = round_point(to.at[2], rounding::down, rounding::down);
    const point rounded[] = { first, { std::max(first.x, second.x), std::max(first.y, second.y) } };
    for (int edge : { 1, 2 })
    {
        from.at[edge] = from.at[edge] + (rounded[edge - 1] - to.at[edge]);
        to.at[edge] = rounded[edge - 1];
    }

    for (int row = 0; row < 3; row++)
        for (int column = 0; column < 3; column++)
            if (with_center || row != 1 || column != 1)
            {
                fill.source = from.cell(row, column);
                context->draw_rect(to.cell(row, column), fill);
            }
}

// A theme may give any number as an id. Were it kept, its release would later hit the texture that has got it since.
bool is_texture(unsigned id)
{
    return px_texture_loaded(id) || *px_texture_path(id);
}

property_map create_meta_class()
{
    using box = texture_box;
    property_map map = create_property_map();
    add_property<box>(&map, "texture", &box::get_texture, &box::set_texture);
    add_property<box>(&map, "tint", &box::get_tint, &box::set_tint);
    add_property<box>(&map, "opacity", &box::get_opacity, &box::set_opacity);
    add_property<box>(&map, "draw_center", &box::get_draw_center, &box::set_draw_center);
    add_property<box>(&map, "inner_margin", &box::get_inner_margin, &box::set_inner_margin);
    add_property<box>(&map, "repeat", &box::get_repeat, &box::set_repeat);
    return map;
}

} // namespace

texture_box::~texture_box()
{
    if (texture)
        px_release_texture(texture);
}

const meta_class* texture_box::class_get_class()
{
    static const meta_class meta("texture_box", create_meta_class(), nullptr);
    return &meta;
}

void texture_box::set_texture(unsigned id)
{
    if (id == texture || (id && !is_texture(id)))
        return;
    px_inc_ref_texture(id);
    px_release_texture(std::exchange(texture, id));
    mark_owner_dirty();
}

void texture_box::draw(px_render_context* context, rect area, float fade) const
{
    color ink = tint;
    ink.a = truncate_to<uint8_t>(tint.a * (opacity * fade));
    if (ink.a == 0 || inner_margin.x1 + inner_margin.x2 > area.width() ||
        inner_margin.y1 + inner_margin.y2 > area.height())
        return;

    using repeat_type = fill_mode::repeat_type;
    const fill_mode fill = texture ? fill_mode(ink, texture, repeat ? repeat_type::tile : repeat_type::stretch) : ink;
    const point origin = context->get_translation();
    const point fraction = origin - round_point(origin, rounding::down, rounding::down);
    context->push_state();
    context->translate(-fraction.x, -fraction.y);
    if (inner_margin == rect{})
        context->draw_rect(area, fill);
    else
        draw_cells(context, { area.x1 + fraction.x, area.y1 + fraction.y, area.x2 + fraction.x, area.y2 + fraction.y },
                   fill, inner_margin, draw_center);
    context->pop_state();
}

void texture_box::mark_owner_dirty()
{
    if (owner)
        owner->mark_dirty();
}
