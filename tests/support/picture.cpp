#include "tests/support/picture.h"

picture::picture(int width, int height, double scale, color fill) : background(fill.r << 16 | fill.g << 8 | fill.b)
{
    start_main_loop();
    texture = px_create_texture(int(width * scale), int(height * scale), false);
    context = px_render_to_texture(texture, scale);
    context->draw_rect({ 0, 0, double(width), double(height) }, fill);
    context->get_buffer(&buffer);
}

picture::~picture()
{
    px_destroy_render_context(context);
    px_release_texture(texture);
}

template <class Predicate>
recti picture::bounds_of(Predicate counts) const
{
    recti bounds{ buffer.width, buffer.height, 0, 0 };
    for (int y = 0; y < buffer.height; y++)
        for (int x = 0; x < buffer.width; x++)
            if (counts(x, y))
                bounds =
                    encompass(encompass(bounds.empty() ? recti{ x, y, x, y } : bounds, { x, y }), { x + 1, y + 1 });
    return bounds.empty() ? recti() : bounds;
}

recti picture::ink() const
{
    return bounds_of([&](int x, int y) { return at(x, y) != background; });
}

recti picture::difference(const picture& other) const
{
    return bounds_of([&](int x, int y) { return at(x, y) != other.at(x, y); });
}

std::vector<std::string> picture::rows(const std::map<uint32_t, char>& legend) const
{
    std::vector<std::string> result(buffer.height);
    for (int y = 0; y < buffer.height; y++)
        for (int x = 0; x < buffer.width; x++)
            result[y] += at(x, y) == background ? '.' : legend.contains(at(x, y)) ? legend.at(at(x, y)) : '?';
    return result;
}

void picture::keep(const std::string& name) const
{
    if (const char* folder = std::getenv("CORVANE_TEST_PICTURES"))
        px_save_texture(texture, (folder + ('/' + name) + ".png").c_str());
}
