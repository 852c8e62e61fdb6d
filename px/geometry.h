// Points and rectangles: in points as doubles, in pixels as integers. y grows downwards.
#pragma once

#include <algorithm>
#include <cmath>
#include <cstdint>
#include <iosfwd>

struct point
{
    double x = 0, y = 0;

    bool operator==(const point&) const = default;
};

struct vector2i
{
    int32_t x = 0, y = 0;

    bool operator==(const vector2i&) const = default;
};

// The top-left and the bottom-right corner; the latter lies outside. Nothing puts them in order.
template <class Number, class Point>
struct basic_rect
{
    Number x1 = 0, y1 = 0, x2 = 0, y2 = 0;

    constexpr Number width() const { return x2 - x1; }
    constexpr Number height() const { return y2 - y1; }
    constexpr bool empty() const { return x2 <= x1 || y2 <= y1; }
    constexpr bool contains(Point p) const { return p.x >= x1 && p.x < x2 && p.y >= y1 && p.y < y2; }

    bool operator==(const basic_rect&) const = default;

    // Rectangles that only touch do not intersect.
    friend constexpr bool intersects(basic_rect a, basic_rect b)
    {
        return a.x1 < b.x2 && b.x1 < a.x2 && a.y1 < b.y2 && b.y1 < a.y2;
    }
    // Empty, with its corners crossed, when the two lie apart.
    friend constexpr basic_rect intersect(basic_rect a, basic_rect b)
    {
        return { std::max(a.x1, b.x1), std::max(a.y1, b.y1), std::min(a.x2, b.x2), std::min(a.y2, b.y2) };
    }
    // The rectangle, grown until it reaches the point.
    friend constexpr basic_rect encompass(basic_rect r, Point p)
    {
        return { std::min(p.x, r.x1), std::min(p.y, r.y1), std::max(p.x, r.x2), std::max(p.y, r.y2) };
    }
};

using rect = basic_rect<double, point>;
using recti = basic_rect<int32_t, vector2i>;

// An area of laid-out text. Unlike a rect it includes both corners.
struct interval2d
{
    double x0 = 0, y0 = 0, x1 = 0, y1 = 0;

    bool operator==(const interval2d&) const = default;
};

constexpr point operator+(point a, point b)
{
    return { a.x + b.x, a.y + b.y };
}

constexpr point operator-(point a, point b)
{
    return { a.x - b.x, a.y - b.y };
}

inline double length(point p)
{
    return std::sqrt(p.x * p.x + p.y * p.y);
}

// x,y and (x1,y1 x2,y2)
std::ostream& operator<<(std::ostream& out, point p);
std::ostream& operator<<(std::ostream& out, vector2i v);
std::ostream& operator<<(std::ostream& out, rect r);
std::ostream& operator<<(std::ostream& out, recti r);
