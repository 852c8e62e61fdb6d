#pragma once

#include "base/clock.h"

#include <utility>

namespace zevur
{

// Measures one interval after the other.
class Timer
{
public:
    // The seconds since the last call, or since construction.
    float timeDelta()
    {
        const uint64_t now = timestamp_now();
        return float(timestamp_to_seconds(int64_t(now - std::exchange(lastReading, now))));
    }

private:
    uint64_t lastReading = timestamp_now();
};

} // namespace zevur
