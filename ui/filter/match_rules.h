// What matches in a fuzzy match, and at which price. Private to the matcher.
#pragma once

#include "base/ascii.h"
#include "ui/filter/filter_util.h"

// A comparison calls the finder with every byte that matches c.
struct case_sens_cmp
{
    static auto with_matches(char c, auto finder) { return finder(c); }
};

struct case_insens_cmp
{
    static auto with_matches(char c, auto finder) { return finder(ascii_lower(c), ascii_upper(c)); }
};

// One filter and one text. A placement gives each character of the filter a position in the text, in rising order,
// and its run counts the adjacent positions that it ends in. A longer run never makes the rest dearer.
struct match_rules
{
    static constexpr int gap_cost = 250;
    static constexpr int case_penalty = 15;
    static constexpr int max_run = 3;
    static constexpr int max_word_start_cost = -40;

    bool may_start_at(int position) const
    {
        return !(flags & match_word_start) || int8_t(cost[position]) <= max_word_start_cost;
    }

    // After a dot all positions count alike, and the run stays as it is.
    bool follows_dot(int character) const { return filter[character - 1] == '.'; }

    // What the position right after the previous one costs, in place of gap_cost.
    int adjacent_cost(int previous, int run) const
    {
        bool is_prefix = (flags & match_prefix_bonus) && previous == run;
        return is_prefix ? 160 - 20 * run : 190 - 15 * run;
    }

    int price(int character, int position, int base) const
    {
        int penalty = text[position] != filter[character] ? case_penalty : 0;
        return std::max(0, int8_t(cost[position]) + base + penalty);
    }

    const_substring filter;
    const_substring text;
    const_substring cost;
    unsigned flags;
};
