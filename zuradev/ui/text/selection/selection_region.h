#pragma once

#include <algorithm>
#include <cstdint>
#include <ostream>

// A range of a document between two character offsets, with a direction. An empty one is a caret.
struct SelectionRegion
{
    static constexpr double noXpos = -1.0;

    constexpr SelectionRegion() = default;
    constexpr SelectionRegion(int64_t a, int64_t b, double xpos = noXpos) : a(a), b(b), xpos(xpos) {}

    constexpr int64_t begin() const { return std::min(a, b); }
    constexpr int64_t end() const { return std::max(a, b); }
    constexpr int64_t size() const { return end() - begin(); }
    constexpr bool empty() const { return a == b; }

    // The direction counts for equality but not for order; xpos counts for neither.
    constexpr bool operator==(const SelectionRegion& other) const { return a == other.a && b == other.b; }
    constexpr bool operator<(const SelectionRegion& other) const
    {
        return begin() != other.begin() ? begin() < other.begin() : end() < other.end();
    }

    // Both ends count as inside.
    constexpr bool contains(int64_t position) const { return begin() <= position && position <= end(); }
    constexpr bool contains(const SelectionRegion& other) const { return contains(other.a) && contains(other.b); }

    // Regions that only touch do not intersect, but two carets at one place do.
    bool intersects(const SelectionRegion& other) const;
    bool intersectsOrAdjacentIfEmpty(const SelectionRegion& other) const;

    // The region between two offsets, given in ascending order, in the direction of this one.
    constexpr SelectionRegion withRange(int64_t from, int64_t to) const
    {
        return a > b ? SelectionRegion(to, from) : SelectionRegion(from, to);
    }
    // The smallest region that spans both, in the direction of this one.
    SelectionRegion cover(const SelectionRegion& other) const;
    // What both have in common, forwards; the caret at 0 when that is nothing.
    SelectionRegion intersection(const SelectionRegion& other) const;

    // Follow an edit of the text. What is inserted at either end stays outside; stayIfAtInsertPoint is for carets.
    void charactersInserted(int64_t position, int64_t count, bool stayIfAtInsertPoint, bool resetXpos);
    void charactersErased(SelectionRegion erased, bool resetXpos);

    int64_t a = 0;        // the anchor
    int64_t b = 0;        // the caret
    double xpos = noXpos; // where the caret wants to be, in view units, while it moves up and down
};

// Such as "(12,5:-1)".
template <class Char>
std::basic_ostream<Char>& operator<<(std::basic_ostream<Char>& out, const SelectionRegion& region)
{
    return out << '(' << region.a << ',' << region.b << ':' << region.xpos << ')';
}
