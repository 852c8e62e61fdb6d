// Conversions between values and the program's own types. Each type has one form, which is part of the file formats.
// A type joins by declaring its own to_value and from_value; members, lists and pairs of it then work too.
#pragma once

#include "base/wildcard.h"
#include "px/color.h"
#include "px/geometry.h"
#include "ui/settings/value.h"
#include "zuradev/core/usubstring.h"

#include <utility>

// Scalars, strings, arrays and maps are values as they are. Wide text that is not valid Unicode gives "".
template <class T>
value to_value(const T& x) requires std::constructible_from<value, const T&>
{
    return value(x);
}
value to_value(zevur::usubstring text);
value to_value(const parsed_pattern& pattern);
value to_value(const point& p);    // [x, y]
value to_value(const vector2i& p); // [x, y]
value to_value(const rect& r);     // [x1, y1, x2, y2]
value to_value(const recti& r);    // [x1, y1, x2, y2]
value to_value(const color& c);    // [red, green, blue, alpha]

template <class First, class Second>
value to_value(const std::pair<First, Second>& pair)
{
    return value_array{ to_value(pair.first), to_value(pair.second) };
}

template <class T>
value to_value(const std::vector<T>& list)
{
    value_array elements;
    elements.reserve(list.size());
    for (const T& element : list)
        elements.push_back(to_value(element));
    return elements;
}

// A value of another form gives false and leaves the target as it was, so a caller puts its default there first.
bool from_value(const value& v, bool* out);
bool from_value(const value& v, std::string* out);
bool from_value(const value& v, std::wstring* out);
bool from_value(const value& v, parsed_pattern* out);
bool from_value(const value& v, value* out);
bool from_value(const value& v, value_map* out);

// These point into the value.
bool from_value(const value& v, const_substring* out);
bool from_value(const value& v, const value** out);
bool from_value(const value& v, const value_array** out);
bool from_value(const value& v, const value_map** out);

// Every number takes integers and doubles. An integer that is too wide gives its low bits; a double is cut toward
// zero and to the nearest integer in range, and NaN is 0.
bool from_value(const value& v, int* out);
bool from_value(const value& v, unsigned* out);
bool from_value(const value& v, long* out);
bool from_value(const value& v, unsigned long* out);
bool from_value(const value& v, long long* out);
bool from_value(const value& v, unsigned long long* out);
bool from_value(const value& v, float* out);
bool from_value(const value& v, double* out);

// One number stands for all fields, and [x, y] for both corners. A colour without alpha is opaque.
bool from_value(const value& v, point* out);
bool from_value(const value& v, vector2i* out);
bool from_value(const value& v, rect* out);
bool from_value(const value& v, recti* out);
bool from_value(const value& v, color* out);

// The first half is stored even when the second is refused.
template <class First, class Second>
bool from_value(const value& v, std::pair<First, Second>* out)
{
    return v.is_array() && v.as_vector().size() == 2 && from_value(v.as_vector()[0], &out->first) &&
           from_value(v.as_vector()[1], &out->second);
}

// Appends to what the list holds. An element that is refused is appended too, empty, and ends the list with false.
template <class T>
bool from_value(const value& v, std::vector<T>* out)
{
    if (!v.is_array())
        return false;
    for (const value& element : v.as_vector())
        if (!from_value(element, &out->emplace_back()))
            return false;
    return true;
}

// Reads one member of a map. A parent that is no map and a missing member count as a value of another form.
template <class T>
bool get_child(const value_map& parent, const std::string& key, T* out)
{
    auto member = parent.find(key);
    return member != parent.end() && from_value(member->second, out);
}

template <class T>
bool get_child(const value& parent, const std::string& key, T* out)
{
    return parent.is_map() && get_child(parent.as_map(), key, out);
}

// Adds or replaces a member. It cannot fail.
template <class T>
bool set_child(value_map& parent, const std::string& key, const T& x)
{
    parent.insert_or_assign(key, to_value(x));
    return true;
}
