#include "ui/filter/placement_survey.h"

#include <array>
#include <bit>

namespace
{

// A set of positions is a word with one bit for each byte of the text: narrow for most paths, wide for the rest.
using narrow_set = uint64_t;
using wide_set = unsigned __int128;

template <class Set>
constexpr size_t capacity = 8 * sizeof(Set);

static_assert(max_surveyed_text <= capacity<wide_set>);

int first_of(narrow_set set)
{
    return std::countr_zero(set);
}

int last_of(narrow_set set)
{
    return 63 - std::countl_zero(set);
}

int size_of(narrow_set set)
{
    return std::popcount(set);
}

int first_of(wide_set set)
{
    return narrow_set(set) ? first_of(narrow_set(set)) : 64 + first_of(narrow_set(set >> 64));
}

int last_of(wide_set set)
{
    return set >> 64 ? 64 + last_of(narrow_set(set >> 64)) : last_of(narrow_set(set));
}

int size_of(wide_set set)
{
    return size_of(narrow_set(set)) + size_of(narrow_set(set >> 64));
}

template <class Set>
Set before(int position)
{
    return (Set(1) << position) - 1;
}

// Blocks that would reach beyond the text are moved back, and overlap.
template <class Cmp, class Set>
Set occurrences(const_substring text, char c)
{
    Set found = 0;
#pragma GCC unroll 8
    for (size_t block = 0; block < capacity<Set>; block += byte_block_size)
    {
        size_t offset = std::min(block, text.size() - byte_block_size);
        auto in_block = [&](auto... bytes) { return find_in_block(text.data() + offset, bytes...); };
        found |= Set(Cmp::with_matches(c, in_block)) << offset;
    }
    return found;
}

template <class Set>
Set usable_starts(const match_rules& rules, Set starts)
{
    if (rules.flags & match_word_start)
        for (Set rest = starts; rest; rest &= rest - 1)
            if (!rules.may_start_at(first_of(rest)))
                starts ^= rest & -rest;
    return starts;
}

// Gives each character its occurrences after the first of the character before. False when one has none, which is
// how most texts are rejected.
template <class Cmp, class Set>
bool find_candidates(const match_rules& rules, Set* candidates)
{
    Set found = candidates[0] = usable_starts(rules, occurrences<Cmp, Set>(rules.text, rules.filter[0]));
    for (size_t i = 1; found && i < rules.filter.size(); ++i)
    {
        Set after_first = found ^ -found;
        found = candidates[i] = occurrences<Cmp, Set>(rules.text, rules.filter[i]) & after_first;
    }
    return found != 0;
}

constexpr int run_count = match_rules::max_run + 1;
constexpr int unreachable = 1 << 24;
constexpr int max_count = 1 << 16;

using cost_by_run = std::array<int, run_count>;

// Sums up the placements of the filter's beginning whose last character stands at one position or before it.
struct cell
{
    cost_by_run at; // of those at the position itself
    cost_by_run up_to;
    int cheapest;
    int count;

    // Moves on to a later position, at which some more placements end.
    void add(const cost_by_run& costs, int more)
    {
        at = costs;
#pragma GCC unroll 4
        for (int run = 0; run < run_count; ++run)
        {
            up_to[run] = std::min(up_to[run], costs[run]);
            cheapest = std::min(cheapest, costs[run]);
        }
        count = std::min(count + more, max_count);
    }
};

constexpr cost_by_run without_run(int cost)
{
    return { cost, unreachable, unreachable, unreachable };
}

constexpr cell no_placements = { without_run(unreachable), without_run(unreachable), unreachable, 0 };

// The costs with one more character at the position. "from" is the cell of the nearest position before it.
cost_by_run extended(const match_rules& rules, int character, int position, const cell& from, int from_position)
{
    const int gap = rules.price(character, position, match_rules::gap_cost);
    if (rules.follows_dot(character))
        return { from.up_to[0] + gap, from.up_to[1] + gap, from.up_to[2] + gap, from.up_to[3] + gap };
    if (from_position + 1 != position)
        return without_run(from.cheapest + gap);

    // The gap may count an adjacent placement too: it loses against that placement's true price and run.
    auto adjacent = [&](int run) {
        return from.at[run] + rules.price(character, position, rules.adjacent_cost(from_position, run));
    };
    return { from.cheapest + gap, adjacent(0), adjacent(1), std::min(adjacent(2), adjacent(3)) };
}

template <class Cmp, class Set>
[[gnu::flatten]] placement_survey survey(const match_rules& rules)
{
    Set candidates[max_surveyed_filter];
    if (!find_candidates<Cmp>(rules, candidates))
        return {};
    placement_survey result = { .starts = size_of(candidates[0]) };

    const int length = int(rules.filter.size());
    for (int i = length - 1; i > 0; --i)
        candidates[i - 1] &= before<Set>(last_of(candidates[i]));

    cell rows[2][capacity<Set>]; // by position, for this character and the one before
    for (int i = 0; i < length; ++i)
    {
        cell sum = no_placements;
        for (Set rest = candidates[i]; rest; rest &= rest - 1)
        {
            const int position = first_of(rest);
            if (i == 0)
                sum.add(without_run(rules.price(i, position, match_rules::gap_cost)), 1);
            else
            {
                const int from_position = last_of(candidates[i - 1] & before<Set>(position));
                const cell& from = rows[(i - 1) % 2][from_position];
                sum.add(extended(rules, i, position, from, from_position), from.count);
            }
            rows[i % 2][position] = sum;
        }
        result.cheapest = sum.cheapest;
        result.placements = sum.count;
        result.partial += sum.count;
    }
    return result;
}

} // namespace

template <class Cmp>
placement_survey survey_placements(const match_rules& rules)
{
    return rules.text.size() <= capacity<narrow_set> ? survey<Cmp, narrow_set>(rules) : survey<Cmp, wide_set>(rules);
}

template placement_survey survey_placements<case_sens_cmp>(const match_rules&);
template placement_survey survey_placements<case_insens_cmp>(const match_rules&);
