#pragma once

#include <cstdint>

namespace zevur
{

// The next number for a buffer or a view, from 1 upward. Main thread only.
inline uint32_t issueObjectId()
{
    static uint32_t last = 0;
    return ++last;
}

} // namespace zevur
