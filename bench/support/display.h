#pragma once

#include "px/application.h"

#include <benchmark/benchmark.h>

// Starts the platform layer, once for all benchmarks of a program. Without a display the benchmark is to end at once.
inline bool has_display(benchmark::State& state)
{
    static const bool started = px_init("Benchmark", "", 0, nullptr, nullptr);
    if (!started)
        state.SkipWithError("there is no display");
    return started;
}
