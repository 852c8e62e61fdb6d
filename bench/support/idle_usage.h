#pragma once

#include <benchmark/benchmark.h>

// Runs the main loop, lets the windows come to rest, and counts the wake-ups and the processor time of the next ten
// seconds. For a benchmark of one iteration.
void measure_ten_idle_seconds(benchmark::State& state);
