// Fuzzy matching: the filter's bytes must occur in the text in their order, and the cheapest such placement counts.
#pragma once

#include "ui/filter/filter_entry.h"

#include <bitset>

// The bytes of a text that were matched, as far as they are among its first 192.
using position_record = std::bitset<192>;

enum match_flag : unsigned
{
    match_prefix_bonus = 1,     // adjacent matches from the text's first byte on are cheaper than others
    match_case_insensitive = 2, // an ASCII letter matches its other case, at a price
    match_word_start = 4,       // the filter must begin where a word begins
};

constexpr int32_t no_fuzzy_match = INT32_MAX;

// The score: lower is better, a good one is negative, and the empty filter has 0. Text and cost are those of a
// filter_entry. The search is bounded, so among hundreds of placements it may miss the cheapest. It allocates nothing.
int32_t fuzzy_match_string(const_substring filter, const_substring text, const_substring cost, unsigned flags);
// These also fill the record on a match, and are slower.
int32_t fuzzy_match_string(const_substring filter, const_substring text, const_substring cost, position_record* record,
                           unsigned flags);
int32_t filter_helper(const filter_entry& entry, const_substring filter, position_record* record, unsigned flags);

// Whether there is any placement, with ASCII case ignored.
bool simple_fuzzy_match_string_case_insens(const_substring filter, const_substring text);
