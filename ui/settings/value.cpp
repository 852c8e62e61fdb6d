#include "ui/settings/value.h"

#include "base/numeric.h"

#include <cmath>

namespace
{

// A NaN is neither less nor greater than any number, so the elements after it decide between two arrays.
std::weak_ordering compare(double a, double b)
{
    if (a < b)
        return std::weak_ordering::less;
    return b < a ? std::weak_ordering::greater : std::weak_ordering::equivalent;
}

} // namespace

value::value(std::string text) : payload(std::move(text)) {}
value::value(const char* text) : value(std::string(text)) {}
value::value(const_substring text) : value(text.str()) {}
value::value(value_array elements) : payload(std::move(elements)) {}
value::value(value_map members) : payload(std::move(members)) {}

value::value(const value& other) = default;
value::value(value&& other) noexcept = default;
value::~value() = default;

value& value::operator=(value other) noexcept
{
    payload = std::move(other.payload);
    return *this;
}

bool value::copy_to(value_map* out) const
{
    if (!is_map())
        return false;
    // Copied first: this value may be a member of the target.
    if (out != &as_map())
        *out = value_map(as_map());
    return true;
}

bool operator==(const value& a, const value& b)
{
    return a.payload == b.payload;
}

std::weak_ordering operator<=>(const value& a, const value& b)
{
    if (a.kind() != b.kind())
        return a.kind() <=> b.kind();
    switch (a.kind())
    {
    case value::kind_null: break;
    case value::kind_integer: return a.as_integer() <=> b.as_integer();
    case value::kind_bool: return a.as_bool() <=> b.as_bool();
    case value::kind_double: return compare(a.as_double(), b.as_double());
    case value::kind_string: return a.as_string() <=> b.as_string();
    case value::kind_array: return a.as_vector() <=> b.as_vector();
    case value::kind_map: return a.as_map() <=> b.as_map();
    }
    return std::weak_ordering::equivalent;
}

double distance(const value& a, const value& b)
{
    if (a.is_double() && b.is_double())
        return std::abs(b.as_double() - a.as_double());
    if (a.is_integer() && b.is_integer())
        return std::abs(double(b.as_integer()) - double(a.as_integer()));
    return a == b ? 0 : 1;
}

value interpolate(const value& a, const value& b, double t)
{
    if (a.is_double() && b.is_double())
        return a.as_double() + (b.as_double() - a.as_double()) * t;
    if (a.is_integer() && b.is_integer())
    {
        auto span = int64_t(uint64_t(b.as_integer()) - uint64_t(a.as_integer()));
        return truncate_to<int64_t>(double(a.as_integer()) + double(span) * t);
    }
    return t < 0.5 ? a : b;
}
