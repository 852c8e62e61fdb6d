#pragma once

#include "base/substring.h"

#include <compare>
#include <concepts>
#include <cstdint>
#include <map>
#include <string>
#include <variant>
#include <vector>

class value;

using value_array = std::vector<value>;
using value_map = std::map<std::string, value>;

// The dynamic data of settings, sessions and command arguments: a scalar, or a tree of arrays and maps that it owns.
class value
{
public:
    // Values of different kinds sort in this order.
    enum kind_t : uint32_t
    {
        kind_null,
        kind_integer,
        kind_bool,
        kind_double,
        kind_string,
        kind_array,
        kind_map,
    };

    value() = default;
    template <std::same_as<bool> Bool> // a template, so that no pointer passes for one
    value(Bool flag) : payload(flag)
    {}
    // An unsigned number keeps its bits and is read as signed: 4294967295u is -1.
    template <std::integral Integer>
    value(Integer number) requires(sizeof(Integer) >= sizeof(int32_t))
        : payload(int64_t(std::make_signed_t<Integer>(number)))
    {}
    template <std::floating_point Real>
    value(Real number) : payload(double(number))
    {}
    value(std::string text);
    value(const char* text);
    value(const_substring text);
    value(value_array elements);
    value(value_map members);

    value(const value& other);
    value(value&& other) noexcept;
    // The source may be a part of this value's own tree.
    value& operator=(value other) noexcept;
    ~value();

    kind_t kind() const { return kind_t(payload.index()); }
    bool is_null() const { return kind() == kind_null; }
    bool is_integer() const { return kind() == kind_integer; }
    bool is_bool() const { return kind() == kind_bool; }
    bool is_double() const { return kind() == kind_double; }
    bool is_string() const { return kind() == kind_string; }
    bool is_array() const { return kind() == kind_array; }
    bool is_map() const { return kind() == kind_map; }

    // The caller has tested the kind.
    int64_t as_integer() const { return std::get<kind_integer>(payload); }
    bool as_bool() const { return std::get<kind_bool>(payload); }
    double as_double() const { return std::get<kind_double>(payload); }
    const std::string& as_string() const { return std::get<kind_string>(payload); }
    const value_array& as_vector() const { return std::get<kind_array>(payload); }
    const value_map& as_map() const { return std::get<kind_map>(payload); }
    std::string& as_string() { return std::get<kind_string>(payload); }
    value_array& as_vector() { return std::get<kind_array>(payload); }
    value_map& as_map() { return std::get<kind_map>(payload); }

    // Replaces the target's entries by those of this map. False, and no change, for any other kind.
    bool copy_to(value_map* out) const;

    // Different kinds are never equal, not even 1 and 1.0. Arrays and maps sort lexicographically.
    friend bool operator==(const value& a, const value& b);
    friend std::weak_ordering operator<=>(const value& a, const value& b);

    // The form for log lines: strings stand without quotes, so it cannot be read back.
    friend std::ostream& operator<<(std::ostream& out, const value& v);

private:
    std::variant<std::monostate, int64_t, bool, double, std::string, value_array, value_map> payload;
};

// For animations. Two integers or two doubles are a way apart and have values in between; any other two are 0 or 1
// apart, and the first turns into the second at t = 0.5.
double distance(const value& a, const value& b);
value interpolate(const value& a, const value& b, double t);
