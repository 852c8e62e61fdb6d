#pragma once

#include <chrono>
#include <iterator>
#include <random>
#include <string>

// Randomness and a time limit for a test that tries inputs until its time is up. It prints its seed:
// CORVANE_TEST_SEED repeats a run, and CORVANE_TEST_SECONDS makes it longer.
class random_input
{
public:
    explicit random_input(double default_seconds = 2);

    bool has_time() const { return std::chrono::steady_clock::now() < deadline; }

    size_t below(size_t n) { return engine() % n; }
    bool one_in(size_t n) { return below(n) == 0; }
    template <class Range>
    const auto& pick(const Range& choices)
    {
        return *std::next(std::begin(choices), below(std::size(choices)));
    }
    std::string bytes(size_t max_length);
    // The text with a few bytes changed, added or taken away, or cut short.
    std::string damage(std::string text);

    std::mt19937_64 engine;

private:
    std::chrono::steady_clock::time_point deadline;
};
