// Reads the everyday part of the syntax of patterns.
#pragma once

#include "zuradev/ui/text/lexer/direct/character_set.h"

#include <climits>

// The pattern uses something that is left to the library: back references, calls, conditions and the like.
struct UnsupportedPattern
{};

inline void supportedIf(bool condition)
{
    if (!condition)
        throw UnsupportedPattern();
}

enum class Anchor
{
    lineStart,       // ^
    lineEnd,         // $
    wordBoundary,    // \b
    notWordBoundary, // \B
    subjectStart,    // \A
    subjectEnd,      // \z
    searchStart,     // \G
};

enum class Greed
{
    greedy,
    lazy,
    possessive,
};

struct PatternNode
{
    enum class Kind
    {
        text,
        set,
        anchor,
        sequence,
        alternatives,
        // These have one child.
        repeat,
        capture,
        atomic,
        lookAhead,
        lookBehind,
    };

    static constexpr int unbounded = INT_MAX;

    // The least and the most characters that it can match.
    std::pair<int, int> lengths() const;

    Kind kind;
    std::vector<PatternNode> children;
    std::wstring text;
    const CharacterSet* set = nullptr;
    Anchor anchor = {};
    int min = 1, max = 1;
    Greed greed = {};
    int group = 0;
    bool negated = false;
};

// For a pattern that the library has compiled, so errors are not looked for. Throws UnsupportedPattern.
PatternNode parsePattern(zevur::usubstring pattern, int* groupCount);
