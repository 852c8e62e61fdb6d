#include "ui/filter/filter_util.h"

#include "base/log.h"
#include "ui/filter/placement_survey.h"

namespace
{

// Where the search gives up and answers with the best so far.
constexpr int max_states = 64;
constexpr int max_pops = 1024;
constexpr int max_placements = 257;

constexpr int none = -1;

// The first position from "from" on whose byte matches.
template <class Cmp>
int find_byte(const_substring text, int from, char c)
{
    auto in_rest = [&](auto... bytes) { return find_any_of(text.begin() + from, text.end(), bytes...); };
    const char* found = Cmp::with_matches(c, in_rest);
    return found != text.end() ? int(found - text.begin()) : none;
}

template <class Cmp>
bool matches(char byte, char c)
{
    return Cmp::with_matches(c, [byte](auto... bytes) { return ((byte == bytes) || ...); });
}

template <class Cmp>
bool occurs_in_order(const_substring filter, const_substring text)
{
    int position = none;
    return std::ranges::all_of(filter, [&](char c) {
        position = find_byte<Cmp>(text, position + 1, c);
        return position != none;
    });
}

// Stands in for a position_record where nobody asks for one.
struct no_record
{};

// Tries the placements depth first, within the limits above. Which ones it gets to decides the score in a text that
// has very many, so its order is as much part of the ranking as the prices are.
template <class Cmp, class Record>
class placement_search
{
    static constexpr bool recording = std::is_same_v<Record, position_record>;

    // The filter's characters before "next" are placed, and that one is looked for from "scan" on.
    struct state
    {
        int next;
        int scan;
        int previous;
        int run;
        int cost;
        [[no_unique_address]] Record matched;
    };

public:
    // The filter occurs in the text.
    explicit placement_search(const match_rules& rules) : rules(rules) {}

    // Ends early on reaching the floor, below which there is known to be nothing.
    int32_t find_cheapest(int32_t floor, Record* record)
    {
        if (!recording && rules.filter.size() == 1)
            return cheapest_start();

        while (!matches<Cmp>(rules.text.back(), rules.filter.back()))
            rules.text = rules.text.substr(0, rules.text.size() - 1);
        seed();

        int placements = 0;
        for (int pops = 0; depth != 0 && pops < max_pops && placements < max_placements && best > floor; ++pops)
        {
            state s = stack[--depth];
            if (s.cost > best || !extend(s))
                continue;
            ++placements;
            if (recording && s.cost < best)
                *record = s.matched;
            best = std::min(best, s.cost);
        }
        return best;
    }

    bool overflowed() const { return overflowed_; }

private:
    int find(int character, int from) const
    {
        int position = find_byte<Cmp>(rules.text, from, rules.filter[character]);
        while (character == 0 && position != none && !rules.may_start_at(position))
            position = find_byte<Cmp>(rules.text, position + 1, rules.filter[character]);
        return position;
    }

    void place(state& s, int position) const
    {
        int base = match_rules::gap_cost;
        if (s.next != 0 && !rules.follows_dot(s.next))
        {
            bool adjacent = position == s.previous + 1;
            base = adjacent ? rules.adjacent_cost(s.previous, s.run) : base;
            s.run = adjacent ? std::min(s.run + 1, match_rules::max_run) : 0;
        }
        s.cost += rules.price(s.next++, position, base);
        s.previous = position;
        s.scan = position + 1;
        if constexpr (recording)
            if (size_t(position) < s.matched.size())
                s.matched[position] = true;
    }

    int32_t cheapest_start()
    {
        for (int position = find(0, 0); position != none; position = find(0, position + 1))
            best = std::min(best, rules.price(0, position, match_rules::gap_cost));
        return best;
    }

    // Without a record, a seed has its first character placed, and the cheaper of the last two stays on top.
    void seed()
    {
        for (int position = find(0, 0); position != none && depth < max_states; position = find(0, position + 1))
        {
            state& s = stack[depth++] = { .scan = position };
            if (!recording)
                place(s, position);
            if (depth > 1 && stack[depth - 2].cost < s.cost)
                std::swap(stack[depth - 2], s);
        }
    }

    // Places each remaining character at its next occurrence, and stacks the state that skips that occurrence.
    bool extend(state& s)
    {
        const int depth_before = depth;
        while (size_t(s.next) < rules.filter.size())
        {
            int position = find(s.next, s.scan);
            if (position == none)
            {
                depth = depth_before; // what starts later cannot be completed either
                return false;
            }
            s.scan = position + 1;
            if (depth == max_states)
                overflowed_ = true;
            else if (s.cost < best)
                stack[depth++] = s;
            place(s, position);
        }
        return true;
    }

    match_rules rules;
    int32_t best = no_fuzzy_match;
    bool overflowed_ = false;
    int depth = 0;
    state stack[max_states];
};

// Whether the search would reach no limit, and so find the cheapest. Beside its seeds it stacks one state for each
// character at a time, and one for each partial placement in all.
bool search_would_finish(const placement_survey& survey, size_t filter_length)
{
    return survey.starts + int(filter_length) <= max_states && survey.starts + survey.partial <= max_pops &&
           survey.placements <= max_placements;
}

// Every character earns back the price of a gap, so that a good match scores below the empty filter.
int32_t score(int32_t cost, const_substring filter)
{
    return cost == no_fuzzy_match ? cost : cost - match_rules::gap_cost * int32_t(filter.size());
}

template <class Cmp, class Record>
int32_t fuzzy_match_string_impl(const match_rules& rules, Record* record)
{
    if (rules.filter.empty())
        return 0;

    int32_t floor = 0;
    if (!record && can_survey(rules))
    {
        placement_survey survey = survey_placements<Cmp>(rules);
        if (search_would_finish(survey, rules.filter.size()))
            return score(survey.cheapest, rules.filter);
        floor = survey.cheapest;
    }
    else if (!occurs_in_order<Cmp>(rules.filter, rules.text))
        return no_fuzzy_match;

    placement_search<Cmp, Record> search(rules);
    int32_t cost = search.find_cheapest(floor, record);
    if (search.overflowed())
        log_helper() << "stack overflowed during match";
    return score(cost, rules.filter);
}

template <class Record>
int32_t match(const match_rules& rules, Record* record)
{
    return rules.flags & match_case_insensitive ? fuzzy_match_string_impl<case_insens_cmp>(rules, record)
                                                : fuzzy_match_string_impl<case_sens_cmp>(rules, record);
}

} // namespace

int32_t fuzzy_match_string(const_substring filter, const_substring text, const_substring cost, unsigned flags)
{
    return match<no_record>({ filter, text, cost, flags }, nullptr);
}

int32_t fuzzy_match_string(const_substring filter, const_substring text, const_substring cost, position_record* record,
                           unsigned flags)
{
    return match({ filter, text, cost, flags }, record);
}

int32_t filter_helper(const filter_entry& entry, const_substring filter, position_record* record, unsigned flags)
{
    return fuzzy_match_string(filter, entry.filter_text, entry.cost, record, flags);
}

bool simple_fuzzy_match_string_case_insens(const_substring filter, const_substring text)
{
    return occurs_in_order<case_insens_cmp>(filter, text);
}
