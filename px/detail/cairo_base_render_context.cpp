#include "px/detail/cairo_base_render_context.h"

#include "px/detail/blend_rows.h"
#include "px/detail/texture_loader.h"
#include "px/pixels.h"

namespace
{

constexpr uint32_t opaque_alpha = 0xFF000000;

rect moved(rect r, point by)
{
    return { r.x1 + by.x, r.y1 + by.y, r.x2 + by.x, r.y2 + by.y };
}

rect scaled(rect r, double factor)
{
    return { r.x1 * factor, r.y1 * factor, r.x2 * factor, r.y2 * factor };
}

// The rectangle in integers, when that loses nothing. It lies within an image, so they can hold it.
std::optional<recti> exact_pixels(rect r)
{
    const recti pixels{ int(r.x1), int(r.y1), int(r.x2), int(r.y2) };
    if (pixels.x1 == r.x1 && pixels.y1 == r.y1 && pixels.x2 == r.x2 && pixels.y2 == r.y2)
        return pixels;
    return std::nullopt;
}

int top_of(cairo_surface_t* image)
{
    double x = 0, y = 0;
    cairo_surface_get_device_offset(image, &x, &y);
    return -int(y);
}

rect bounds_of(cairo_surface_t* image)
{
    const int top = top_of(image);
    return { 0, double(top), double(cairo_image_surface_get_width(image)),
             double(top + cairo_image_surface_get_height(image)) };
}

px_pixel_buffer pixels_of(cairo_surface_t* image)
{
    cairo_surface_flush(image);
    return { reinterpret_cast<uint32_t*>(cairo_image_surface_get_data(image)), cairo_image_surface_get_width(image),
             cairo_image_surface_get_height(image), cairo_image_surface_get_stride(image) / 4, top_of(image) };
}

// The pixels of an image that a rectangle names, if it names whole ones that are all there.
std::optional<px_pixel_buffer> part_of(cairo_surface_t* image, rect source)
{
    const auto part = intersect(source, bounds_of(image)) == source ? exact_pixels(source) : std::nullopt;
    if (!part)
        return std::nullopt;
    const px_pixel_buffer whole = pixels_of(image);
    return px_pixel_buffer{ whole.at(part->x1, part->y1), part->width(), part->height(), whole.stride };
}

cairo_matrix_t mapping(rect from, rect to)
{
    cairo_matrix_t matrix;
    cairo_matrix_init_translate(&matrix, to.x1, to.y1);
    cairo_matrix_scale(&matrix, to.width() / from.width(), to.height() / from.height());
    cairo_matrix_translate(&matrix, -from.x1, -from.y1);
    return matrix;
}

void add_rectangle(cairo_t* cairo, rect r)
{
    if (!r.empty())
        cairo_rectangle(cairo, r.x1, r.y1, r.width(), r.height());
}

} // namespace

cairo_surface_ptr surface_over(px_pixel_buffer buffer, cairo_format_t format)
{
    cairo_surface_ptr surface(cairo_image_surface_create_for_data(
        reinterpret_cast<unsigned char*>(buffer.pixels), format, buffer.width, buffer.height, buffer.stride * 4));
    cairo_surface_set_device_offset(surface.get(), 0, -buffer.top);
    return surface;
}

cairo_base_render_context::cairo_base_render_context(texture_loader* loader, cairo_surface_t* surface, rect clip,
                                                     double scale)
    : loader(loader), surface(surface), scale(scale), cairo(cairo_create(surface))
{
    // Those who write pixels themselves trust the clip to keep them within the buffer.
    state.clip = intersect(clip, scaled(bounds_of(surface), 1 / scale));
    cairo_scale(cairo.get(), scale, scale);
}

cairo_base_render_context::~cairo_base_render_context()
{
    cairo_surface_flush(surface);
    cairo_surface_mark_dirty(surface);
}

void cairo_base_render_context::draw_rect(rect area, const fill_mode& fill)
{
    area = moved(area, state.translation);
    // Asked this way round, a coordinate that is not a number also draws nothing.
    if (const rect visible = intersect(area, state.clip); !(visible.width() > 0 && visible.height() > 0))
        return;
    if (fill.texture)
        fill_with_texture(area, fill);
    else
        fill_with_color(area, fill.color);
}

void cairo_base_render_context::draw_line(point from, point to, color ink)
{
    from = from + state.translation;
    to = to + state.translation;
    cairo_t* line = brush(ink);
    cairo_set_line_width(line, 1);
    cairo_move_to(line, from.x, from.y);
    cairo_line_to(line, to.x, to.y);
    cairo_stroke(line);
}

void cairo_base_render_context::translate(double dx, double dy)
{
    state.translation = state.translation + point{ dx, dy };
}

void cairo_base_render_context::restrict_clip_rect(rect area)
{
    state.clip = intersect(moved(area, state.translation), state.clip);
}

void cairo_base_render_context::push_state()
{
    saved_states.push_back(state);
}

void cairo_base_render_context::pop_state()
{
    if (saved_states.empty())
        return;
    state = saved_states.back();
    saved_states.pop_back();
}

bool cairo_base_render_context::get_buffer(px_pixel_buffer* out)
{
    *out = pixels_of(surface);
    return true;
}

cairo_t* cairo_base_render_context::brush(color ink)
{
    // Pixels may have been written behind cairo's back since it last painted.
    cairo_surface_mark_dirty(surface);
    if (applied_clip != state.clip)
    {
        applied_clip = state.clip;
        cairo_reset_clip(cairo.get());
        add_rectangle(cairo.get(), state.clip);
        cairo_clip(cairo.get());
    }
    cairo_set_source_rgba(cairo.get(), ink.r / 255.0, ink.g / 255.0, ink.b / 255.0, ink.a / 255.0);
    return cairo.get();
}

std::optional<recti> cairo_base_render_context::whole_pixels(rect area) const
{
    return exact_pixels(scaled(intersect(area, state.clip), scale));
}

void cairo_base_render_context::fill_with_color(rect area, color ink)
{
    if (const auto block = whole_pixels(area); block && ink.a == 255)
    {
        const px_pixel_buffer target = pixels_of(surface);
        color_fill(target.at(block->x1, block->y1), target.stride, 0, 0,
                   opaque_alpha | ink.r << 16 | ink.g << 8 | ink.b, block->width(), block->height());
        return;
    }
    cairo_t* shape = brush(ink);
    // Cut here, since cairo's coordinates end at a few million, and a long document's do not.
    add_rectangle(shape, intersect(area, state.clip));
    cairo_fill(shape);
}

void cairo_base_render_context::fill_with_texture(rect area, const fill_mode& fill)
{
    const int slot = scale == 2 && loader->texture_surface(fill.texture, 1) ? 1 : 0;
    const double density = slot + 1;
    const color tint{ fill.color.r, fill.color.g, fill.color.b, 255 };
    cairo_surface_t* image = loader->texture_surface(fill.texture, slot);
    if (image && tint != opaque_white)
        image = loader->tinted_texture_surface(fill.texture, slot, tint);
    if (!image)
        return;

    const rect source = scaled(fill.source, density);
    if (fill.color.a == 255 && density == scale && copy_rows(area, image, source))
        return;

    if (fill.repeat != fill_mode::repeat_type::stretch)
        paint_pattern(area, image, mapping({ 0, 0, 1, 1 }, { 0, 0, density, density }), CAIRO_EXTEND_REPEAT,
                      fill.color);
    else if (source.empty())
        return;
    else if (const auto part = part_of(image, source))
    {
        if (cairo_image_surface_get_format(image) == CAIRO_FORMAT_ARGB32 && blend_directly(area, *part, fill.color.a))
            return;
        // Cut out and padded, a stretched piece neither fades at its edges nor takes on the colour of its neighbours.
        const cairo_surface_ptr piece = surface_over(*part, cairo_image_surface_get_format(image));
        paint_pattern(area, piece.get(), mapping(area, bounds_of(piece.get())), CAIRO_EXTEND_PAD, fill.color);
    }
    else
        paint_pattern(area, image, mapping(area, source), CAIRO_EXTEND_NONE, fill.color);
}

bool cairo_base_render_context::copy_rows(rect area, cairo_surface_t* image, rect source)
{
    const rect device = scaled(area, scale);
    const auto block = whole_pixels(area);
    if (!block || device.width() != source.width() || device.height() != source.height() ||
        cairo_image_surface_get_format(image) != CAIRO_FORMAT_RGB24)
        return false;
    const auto part = part_of(
        image, moved(scaled(intersect(area, state.clip), scale), { source.x1 - device.x1, source.y1 - device.y1 }));
    if (!part)
        return false;

    // An image without alpha leaves that byte undefined, and the target may mind.
    const px_pixel_buffer target = pixels_of(surface);
    for (int row = 0; row < part->height; row++)
        std::transform(part->at(0, row), part->at(part->width, row), target.at(block->x1, block->y1 + row),
                       [](uint32_t pixel) { return pixel | opaque_alpha; });
    return true;
}

bool cairo_base_render_context::blend_directly(rect area, px_pixel_buffer image, uint8_t alpha)
{
    constexpr double far = 1 << 20;
    const rect device = scaled(area, scale);
    const auto whole = intersect(device, { -far, -far, far, far }) == device ? exact_pixels(device) : std::nullopt;
    const auto visible = whole_pixels(area);
    return whole && visible && blend_rows(pixels_of(surface), *whole, *visible, image, alpha);
}

void cairo_base_render_context::paint_pattern(rect area, cairo_surface_t* image, const cairo_matrix_t& to_image,
                                              cairo_extend_t extend, color ink)
{
    cairo_t* shape = brush(ink);
    // Restoring also lets go of the image.
    cairo_save(shape);
    cairo_set_source_surface(shape, image, 0, 0);
    cairo_pattern_set_matrix(cairo_get_source(shape), &to_image);
    cairo_pattern_set_extend(cairo_get_source(shape), extend);
    add_rectangle(shape, intersect(area, state.clip));
    cairo_clip(shape);
    cairo_paint_with_alpha(shape, ink.a / 255.0);
    cairo_restore(shape);
}
