// Stream forms of the engine's geometry, for debugging.
#pragma once

#include "px/geometry.h"

#include <ostream>

template <class Number>
struct basic_vector3
{
    Number x = 0, y = 0, z = 0;
};

// (x,y,z), on a narrow or a wide stream.
template <class Char, class Number>
std::basic_ostream<Char>& operator<<(std::basic_ostream<Char>& out, const basic_vector3<Number>& v)
{
    return out << '(' << v.x << ',' << v.y << ',' << v.z << ')';
}

inline std::wostream& operator<<(std::wostream& out, point p)
{
    return out << '(' << p.x << ',' << p.y << ')';
}

// Both corners, each in the form that a point has on this kind of stream.
template <class Char>
std::basic_ostream<Char>& operator<<(std::basic_ostream<Char>& out, const interval2d& area)
{
    return out << point{ area.x0, area.y0 } << " - " << point{ area.x1, area.y1 };
}
