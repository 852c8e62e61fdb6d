#include "ui/font/system_fonts.h"

namespace
{

// The platform layer puts the desktop's own faces in place of these two.
constexpr const char* system_face = "Lucida Grande";
constexpr const char* monospace_face = "Menlo";

constexpr float normal_size = 11;
constexpr float large_size = 14;
constexpr float title_size = 24;

} // namespace

px_font_t* get_system_font(uint32_t flags)
{
    return get_sized_system_font(normal_size, flags);
}

px_font_t* get_system_large_font(uint32_t flags)
{
    return get_sized_system_font(large_size, flags);
}

px_font_t* get_system_title_font(uint32_t flags)
{
    return get_sized_system_font(title_size, flags);
}

px_font_t* get_sized_system_font(float size, uint32_t flags)
{
    return px_create_font(system_face, size, flags);
}

px_font_t* get_system_monospace_font(uint32_t flags)
{
    return px_create_font(monospace_face, normal_size, flags);
}

px_font_t* get_system_large_monospace_font(uint32_t flags)
{
    return px_create_font(monospace_face, large_size, flags);
}
