#pragma once

#include "px/geometry.h"

#include <array>

// The pointer's speed in points per second, as the mean of its last five movements.
class mouse_velocity
{
public:
    // A movement that took no time says nothing about speed, and is left out.
    void add(point movement, double seconds)
    {
        if (seconds <= 0)
            return;
        const point sample{ movement.x / seconds, movement.y / seconds };
        point& slot = samples[taken++ % samples.size()];
        sum = sum - slot + sample;
        slot = sample;
    }

    point mean() const
    {
        const double count = double(std::min(taken, samples.size()));
        return taken ? point{ sum.x / count, sum.y / count } : point{};
    }

private:
    std::array<point, 5> samples{};
    size_t taken = 0;
    point sum;
};
