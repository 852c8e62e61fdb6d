#pragma once

// Runs from 0 to 1 as t does, but starts and ends gently.
template <class Real>
constexpr Real smoothstep(Real t)
{
    return t * t * (3 - 2 * t);
}
