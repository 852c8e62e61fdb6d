#include "ui/settings/value_conversion.h"

#include "base/numeric.h"
#include "zuradev/core/wide_string.h"

namespace
{

// A double is cut to the type Via first, of which the target takes the low bits.
template <class Via, class Integer>
bool read_integer(const value& v, Integer* out)
{
    if (v.is_integer())
        *out = Integer(v.as_integer());
    else if (v.is_double())
        *out = Integer(truncate_to<Via>(v.as_double()));
    return v.is_integer() || v.is_double();
}

template <class Real>
bool read_real(const value& v, Real* out)
{
    if (v.is_integer())
        *out = Real(v.as_integer());
    else if (v.is_double())
        *out = Real(v.as_double());
    return v.is_integer() || v.is_double();
}

// One number, or the elements of an array of numbers. Nothing for any other value.
template <class Number>
std::vector<Number> read_numbers(const value& v)
{
    std::vector<Number> numbers;
    if (!(v.is_array() ? from_value(v, &numbers) : from_value(v, &numbers.emplace_back())))
        numbers.clear();
    return numbers;
}

template <class Point>
bool read_point(const value& v, Point* out)
{
    auto n = read_numbers<decltype(out->x)>(v);
    if (n.size() != (v.is_array() ? 2 : 1))
        return false;
    *out = { n.front(), n.back() };
    return true;
}

template <class Number, class Point>
bool read_rect(const value& v, basic_rect<Number, Point>* out)
{
    if (Point corner; read_point(v, &corner))
        *out = { corner.x, corner.y, corner.x, corner.y };
    else if (auto n = read_numbers<Number>(v); n.size() == 4)
        *out = { n[0], n[1], n[2], n[3] };
    else
        return false;
    return true;
}

} // namespace

value to_value(zevur::usubstring text)
{
    return toUtf8(text);
}

value to_value(const parsed_pattern& pattern)
{
    return pattern.text;
}

value to_value(const point& p)
{
    return value_array{ p.x, p.y };
}

value to_value(const vector2i& p)
{
    return value_array{ p.x, p.y };
}

value to_value(const rect& r)
{
    return value_array{ r.x1, r.y1, r.x2, r.y2 };
}

value to_value(const recti& r)
{
    return value_array{ r.x1, r.y1, r.x2, r.y2 };
}

value to_value(const color& c)
{
    return value_array{ int(c.r), int(c.g), int(c.b), int(c.a) };
}

bool from_value(const value& v, bool* out)
{
    if (v.is_bool())
        *out = v.as_bool();
    return v.is_bool();
}

bool from_value(const value& v, std::string* out)
{
    if (v.is_string())
        *out = v.as_string();
    return v.is_string();
}

bool from_value(const value& v, std::wstring* out)
{
    if (v.is_string())
        *out = fromUtf8(v.as_string());
    return v.is_string();
}

bool from_value(const value& v, parsed_pattern* out)
{
    if (v.is_string())
        *out = parse_pattern(v.as_string());
    return v.is_string();
}

bool from_value(const value& v, value* out)
{
    *out = v;
    return true;
}

bool from_value(const value& v, value_map* out)
{
    return v.copy_to(out);
}

bool from_value(const value& v, const_substring* out)
{
    if (v.is_string())
        *out = v.as_string();
    return v.is_string();
}

bool from_value(const value& v, const value** out)
{
    *out = &v;
    return true;
}

bool from_value(const value& v, const value_array** out)
{
    if (v.is_array())
        *out = &v.as_vector();
    return v.is_array();
}

bool from_value(const value& v, const value_map** out)
{
    if (v.is_map())
        *out = &v.as_map();
    return v.is_map();
}

// clang-format off
bool from_value(const value& v, int* out) { return read_integer<int>(v, out); }
bool from_value(const value& v, unsigned* out) { return read_integer<int64_t>(v, out); }
bool from_value(const value& v, long* out) { return read_integer<int64_t>(v, out); }
bool from_value(const value& v, unsigned long* out) { return read_integer<uint64_t>(v, out); }
bool from_value(const value& v, long long* out) { return read_integer<int64_t>(v, out); }
bool from_value(const value& v, unsigned long long* out) { return read_integer<uint64_t>(v, out); }
bool from_value(const value& v, float* out) { return read_real(v, out); }
bool from_value(const value& v, double* out) { return read_real(v, out); }
bool from_value(const value& v, point* out) { return read_point(v, out); }
bool from_value(const value& v, vector2i* out) { return read_point(v, out); }
bool from_value(const value& v, rect* out) { return read_rect(v, out); }
bool from_value(const value& v, recti* out) { return read_rect(v, out); }
// clang-format on

bool from_value(const value& v, color* out)
{
    auto n = read_numbers<int>(v);
    if (n.size() == 3)
        n.push_back(255);
    if (n.size() != 4)
        return false;
    *out = { uint8_t(n[0]), uint8_t(n[1]), uint8_t(n[2]), uint8_t(n[3]) };
    return true;
}
