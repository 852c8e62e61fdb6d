#pragma once

#include "px/font.h"
#include "ui/control/property_owner.h"

#include <string>

// A font as data, which a theme can set through the properties "face", "size", "bold" and "italic".
class font_descriptor : public property_owner
{
public:
    font_descriptor() = default;
    font_descriptor(const font_descriptor& other) : face(other.face), size(other.size), flags(other.flags) {}
    font_descriptor& operator=(const font_descriptor& other);
    ~font_descriptor() { font_changed(); }

    bool operator==(const font_descriptor& other) const
    {
        return face == other.face && size == other.size && flags == other.flags;
    }

    static const meta_class* class_get_class();

    // An empty face is the system's, and so is size 0.
    void set_face(const std::string& new_face);
    void set_size(float new_size);
    void set_bold(bool bold) { set_flag(px_font_bold, bold); }
    void set_italic(bool italic) { set_flag(px_font_italic, italic); }

    const std::string& get_face() const { return face; }
    float get_size() const { return size; }
    bool get_bold() const { return flags & px_font_bold; }
    bool get_italic() const { return flags & px_font_italic; }

    // Made on first use, and valid until the next change.
    px_font_t* px_font() const;

    // Drops the platform font.
    void font_changed();

private:
    void set_flag(uint32_t flag, bool on);

    std::string face;
    float size = 0;
    uint32_t flags = 0;
    mutable px_font_t* font = nullptr;
};
