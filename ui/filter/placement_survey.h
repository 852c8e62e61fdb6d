// Finds the cheapest of all placements in a short text without trying them one by one. Private to the matcher.
#pragma once

#include "base/byte_block.h"
#include "ui/filter/match_rules.h"

// The counts stop growing at a number far above the search's limits.
struct placement_survey
{
    int32_t cheapest = no_fuzzy_match;
    int starts = 0;     // positions at which the filter may begin, whether it can be completed or not
    int placements = 0; // of the whole filter
    int partial = 0;    // of the filter and of all its beginnings, as far as they can be completed
};

constexpr size_t max_surveyed_filter = 32;
constexpr size_t max_surveyed_text = 128;

inline bool can_survey(const match_rules& rules)
{
    return rules.filter.size() <= max_surveyed_filter && rules.text.size() >= byte_block_size &&
           rules.text.size() <= max_surveyed_text;
}

// The filter must not be empty.
template <class Cmp>
placement_survey survey_placements(const match_rules& rules);
