#include "tests/support/random_input.h"

#include <cstdlib>
#include <iostream>

random_input::random_input(double default_seconds)
{
    const char* given_seed = std::getenv("CORVANE_TEST_SEED");
    const uint64_t seed = given_seed ? std::stoull(given_seed) : std::random_device()();
    engine.seed(seed);
    std::cout << "CORVANE_TEST_SEED=" << seed << std::endl;

    const char* given_seconds = std::getenv("CORVANE_TEST_SECONDS");
    const double seconds = given_seconds ? std::stod(given_seconds) : default_seconds;
    deadline = std::chrono::steady_clock::now() + std::chrono::milliseconds(int64_t(seconds * 1000));
}

std::string random_input::bytes(size_t max_length)
{
    std::string text(below(max_length + 1), '\0');
    for (char& c : text)
        c = char(engine());
    return text;
}

std::string random_input::damage(std::string text)
{
    for (size_t edits = 1 + below(3); edits > 0 && !text.empty(); --edits)
    {
        const size_t at = below(text.size());
        switch (below(6))
        {
        case 0: text.resize(at); break;
        case 1: text.erase(at, 1); break;
        case 2: text.insert(at, bytes(4)); break;
        default: text[at] = char(engine());
        }
    }
    return text;
}
