#include "px/geometry.h"

#include <ostream>

std::ostream& operator<<(std::ostream& out, point p)
{
    return out << p.x << ',' << p.y;
}

std::ostream& operator<<(std::ostream& out, vector2i v)
{
    return out << v.x << ',' << v.y;
}

std::ostream& operator<<(std::ostream& out, rect r)
{
    return out << '(' << point{ r.x1, r.y1 } << ' ' << point{ r.x2, r.y2 } << ')';
}

std::ostream& operator<<(std::ostream& out, recti r)
{
    return out << '(' << vector2i{ r.x1, r.y1 } << ' ' << vector2i{ r.x2, r.y2 } << ')';
}
