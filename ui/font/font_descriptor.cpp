#include "ui/font/font_descriptor.h"

#include "ui/control/properties.h"
#include "ui/font/system_fonts.h"

#include <utility>

namespace
{

property_map create_meta_class()
{
    property_map map = create_property_map();
    add_property<font_descriptor>(&map, "face", &font_descriptor::get_face, &font_descriptor::set_face);
    add_property<font_descriptor>(&map, "size", &font_descriptor::get_size, &font_descriptor::set_size);
    add_property<font_descriptor>(&map, "bold", &font_descriptor::get_bold, &font_descriptor::set_bold);
    add_property<font_descriptor>(&map, "italic", &font_descriptor::get_italic, &font_descriptor::set_italic);
    return map;
}

} // namespace

const meta_class* font_descriptor::class_get_class()
{
    static const meta_class meta("font_descriptor", create_meta_class(), nullptr);
    return &meta;
}

font_descriptor& font_descriptor::operator=(const font_descriptor& other)
{
    size = other.size;
    flags = other.flags;
    set_face(other.face);
    return *this;
}

void font_descriptor::set_face(const std::string& new_face)
{
    face = new_face;
    font_changed();
}

void font_descriptor::set_size(float new_size)
{
    size = new_size;
    font_changed();
}

void font_descriptor::set_flag(uint32_t flag, bool on)
{
    flags = on ? flags | flag : flags & ~flag;
    font_changed();
}

px_font_t* font_descriptor::px_font() const
{
    if (font)
        return font;
    if (face.empty())
        return font = size == 0 ? get_system_font(flags) : get_sized_system_font(size, flags);
    return font = px_create_font(face.c_str(), size, flags);
}

void font_descriptor::font_changed()
{
    if (font)
        px_destroy_font(std::exchange(font, nullptr));
}
