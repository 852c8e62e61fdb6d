#pragma once

#include <cmath>
#include <concepts>
#include <limits>

// Cuts toward zero like a cast, but is defined for every double: the nearest integer in range, and 0 for NaN.
template <std::integral Integer>
Integer truncate_to(double x)
{
    using limits = std::numeric_limits<Integer>;
    if (std::isnan(x))
        return 0;
    if (x <= double(limits::min()))
        return limits::min();
    return x >= double(limits::max()) ? limits::max() : Integer(x);
}
