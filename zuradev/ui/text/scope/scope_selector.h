// Scope selectors, such as "source.c string - comment", and how well they fit a scope.
//
//   a b     b somewhere inside a; a name fits every scope name that begins with its segments
//   a - b   a, unless b (binds closest)
//   a & b   both
//   a | b   either
//   a, b    either (binds least)
#pragma once

#include "base/substring.h"

#include <cstdint>
#include <memory>
#include <utility>
#include <vector>

// Cuts "source.c string" into source, c, (empty), string, (empty), and answers the count: 0 when they exceed max.
int segment_name(const_substring scope, const_substring* out, int max);

using segment_range = std::pair<const const_substring*, const const_substring*>;

// The segments of a scope, as selectors match them. They view the scope's text.
class scope_segments
{
public:
    static constexpr int capacity = 256;

    explicit scope_segments(const_substring scope) : count(segment_name(scope, segments, capacity)) {}

    operator segment_range() const { return { segments, segments + count }; }

private:
    const_substring segments[capacity];
    int count;
};

// A parsed selector. It never changes, so any number of threads may match it at once.
class selector_node
{
public:
    virtual ~selector_node() = default;

    // 0 for no match. The deeper in the scope and the longer the names that match, the higher the score.
    virtual uint64_t match(segment_range scope) const = 0;
};

// Never null: an empty text matches everything, a faulty one nothing. *error receives what is wrong with it, or null.
std::unique_ptr<selector_node> parse_selector(const char* text, const char** error = nullptr);

// Parses anew on every call.
bool match_selector(const_substring selector, const_substring scope);

// Selectors that compete for a scope. They are known by their index, which the caller uses for data of its own.
class selector_set
{
public:
    // A faulty selector takes its index too.
    void add_selector(const char* text);
    bool empty() const { return selectors.empty(); }

    bool match(const_substring scope) const;
    // The first of those with the highest score, or -1.
    int best_match(const_substring scope) const;
    // Replaces out by all that match, from the weakest to the best; among equals, by index.
    void all_matches(const_substring scope, std::vector<int>* out) const;

private:
    std::vector<std::unique_ptr<selector_node>> selectors;
};
