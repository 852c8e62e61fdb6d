#include "ui/filter/filter_util.h"

#include "base/ascii.h"
#include "tests/support/log_capture.h"
#include "tests/support/random_input.h"

#include <gmock/gmock.h>

using testing::ElementsAre;

namespace
{

struct FuzzyMatch : testing::Test
{
    int32_t score(const_substring filter, const_substring text, unsigned flags = 0)
    {
        filter_entry entry = make_filter_entry(text, &arena, false);
        return fuzzy_match_string(filter, entry.filter_text, entry.cost, flags);
    }

    std::vector<size_t> positions(const_substring filter, const_substring text, unsigned flags = 0)
    {
        position_record record;
        filter_helper(make_filter_entry(text, &arena, false), filter, &record, flags);
        std::vector<size_t> list;
        for (size_t i = 0; i < record.size(); ++i)
            if (record[i])
                list.push_back(i);
        return list;
    }

    memory_arena arena{ 1024 };
};

// The bounded search with no short cut, byte by byte: what the matcher must agree with, also where a limit is reached.
int32_t plain_search(std::string_view filter, std::string_view text, std::string_view cost, unsigned flags,
                     position_record* record)
{
    struct state
    {
        size_t next, scan;
        int previous = -1, run = 0, cost = 0;
        position_record matched;
    };
    auto same = [&](char a, char b) {
        return flags & match_case_insensitive ? ascii_lower(a) == ascii_lower(b) : a == b;
    };
    auto fits = [&](size_t next, size_t at) {
        return same(text[at], filter[next]) && (next != 0 || !(flags & match_word_start) || int8_t(cost[at]) <= -40);
    };
    auto placed = [&](state s, size_t at) {
        int base = 250;
        if (s.previous >= 0 && text[size_t(s.previous)] != '.')
        {
            if (int(at) == s.previous + 1)
                base = (flags & match_prefix_bonus) && s.previous == s.run ? 160 - 20 * s.run : 190 - 15 * s.run;
            s.run = int(at) == s.previous + 1 ? std::min(s.run + 1, 3) : 0;
        }
        s.cost += std::max(0, int8_t(cost[at]) + base + (text[at] != filter[s.next] ? 15 : 0));
        if (at < s.matched.size())
            s.matched[at] = true;
        return state{ s.next + 1, at + 1, int(at), s.run, s.cost, s.matched };
    };

    while (!text.empty() && !same(text.back(), filter.back()))
        text.remove_suffix(1);
    int32_t best = no_fuzzy_match;
    std::vector<state> stack;
    for (size_t at = 0; at < text.size() && stack.size() < 64; ++at)
    {
        if (!fits(0, at))
            continue;
        state seed = record ? state{ 0, at } : placed({}, at);
        if (seed.next == filter.size())
            best = std::min(best, seed.cost);
        else
            stack.insert(stack.end() - (!stack.empty() && stack.back().cost < seed.cost), seed);
    }

    for (int pops = 0, placements = 0; !stack.empty() && pops < 1024 && placements < 257; ++pops)
    {
        state s = stack.back();
        stack.pop_back();
        if (s.cost > best)
            continue;
        const size_t depth = stack.size();
        for (size_t at = s.scan; at < text.size() && s.next < filter.size(); ++at)
        {
            if (!fits(s.next, at))
                continue;
            s.scan = at + 1;
            if (stack.size() < 64 && s.cost < best)
                stack.push_back(s);
            s = placed(s, at);
        }
        if (s.next < filter.size())
        {
            stack.resize(depth);
            continue;
        }
        ++placements;
        if (record && s.cost < best)
            *record = s.matched;
        best = std::min(best, s.cost);
    }
    return best == no_fuzzy_match ? best : best - 250 * int32_t(filter.size());
}

} // namespace

TEST_F(FuzzyMatch, Scores)
{
    struct
    {
        const char *filter, *text;
        unsigned flags;
        int32_t expected;
    } cases[] = {
        { "", "", 0, 0 },
        { "a", "", 0, no_fuzzy_match },
        { "ba", "ab", 0, no_fuzzy_match },
        { "ab", "ab", 0, -143 },
        { "ab", "ab", match_prefix_bonus, -173 },
        { "FB", "FooBar.txt", 0, -161 },
        { "fb", "FooBar.txt", 0, no_fuzzy_match },
        { "fb", "FooBar.txt", match_case_insensitive, -131 },
        { "t", "FooBar.txt", 0, -34 },
        { "t", "FooBar.txt", match_word_start, no_fuzzy_match },
        { "FooBar", "FooBar.txt", 0, -137 - 60 - 75 - 90 - 105 - 105 }, // the run stops growing at three
        { "r.tx", "FooBar.txt", 0, -10 - 60 - 0 - 75 },                 // and outlasts a dot
    };
    for (auto& c : cases)
        EXPECT_EQ(score(c.filter, c.text, c.flags), c.expected) << c.filter << " in " << c.text;
}

TEST_F(FuzzyMatch, RecordsTheCheapestPlacement)
{
    EXPECT_THAT(positions("fb", "fab/off_foo_bar"), ElementsAre(8, 12));
    EXPECT_THAT(positions("bcde", "b_abcde"), ElementsAre(3, 4, 5, 6));
    EXPECT_THAT(positions("bcde", "b_abcde", match_word_start), ElementsAre(0, 4, 5, 6));
    EXPECT_THAT(positions("ab", std::string(191, 'x') + "ab"), ElementsAre(191));
    EXPECT_THAT(positions("ax", "ab"), ElementsAre());
}

TEST_F(FuzzyMatch, OnlyASingleCharacterStartsBeyondThe64thOccurrence)
{
    const std::string many(64, 'a');
    const_substring text = dupstr(many + "ab", &arena);
    const std::string cost = std::string(64, 0) + char(-50) + char(0);
    EXPECT_EQ(fuzzy_match_string("a", text, cost, 0), -50);
    EXPECT_EQ(fuzzy_match_string("ab", text, cost, 0), 0);
}

TEST_F(FuzzyMatch, AFullStackIsLoggedOnceAndStillGivesAMatch)
{
    log_capture log;
    EXPECT_NE(score("aaa", std::string(200, 'a')), no_fuzzy_match);
    EXPECT_THAT(log.lines(), ElementsAre("stack overflowed during match"));
}

TEST_F(FuzzyMatch, AgreesWithThePlainSearchOnRandomTexts)
{
    const std::string_view alphabets[] = { "ab", "aab.", "abAB._/", "abcdefgh./\xE9", "etaoinsrhldcumEST._/" };
    for (random_input random; random.has_time();)
    {
        const std::string_view alphabet = random.pick(alphabets);
        std::string text(1 + random.below(random.one_in(8) ? 220 : 132), 0);
        std::ranges::generate(text, [&] { return random.pick(alphabet); });

        // Mostly taken from the text, with and without gaps.
        std::string filter;
        size_t at = random.one_in(3) ? 0 : random.below(text.size());
        for (size_t n = 1 + random.below(random.one_in(8) ? 40 : 7); n > 0; --n, at += random.one_in(4) ? 4 : 1)
            filter += at < text.size() ? text[at] : random.pick(alphabet);

        string_buffer cost;
        build_cost_string(text, &cost);
        if (random.one_in(4))
            std::generate_n(cost.data(), cost.size(), [&] { return char(random.engine()); });
        const auto flags = unsigned(random.below(8));
        SCOPED_TRACE(filter + " in " + text + ", flags " + std::to_string(flags));

        // A block of the exact size, so that the sanitizer sees any read beyond it.
        const std::vector<char> block(text.begin(), text.end());
        const const_substring exact(block.data(), block.data() + block.size());
        ASSERT_EQ(fuzzy_match_string(filter, exact, cost, flags),
                  plain_search(filter, text, cost.view().view(), flags, nullptr));
        position_record record, expected;
        ASSERT_EQ(fuzzy_match_string(filter, exact, cost, &record, flags),
                  plain_search(filter, text, cost.view().view(), flags, &expected));
        ASSERT_EQ(record, expected);
    }
}

TEST(SimpleFuzzyMatch, WantsTheBytesInOrder)
{
    EXPECT_TRUE(simple_fuzzy_match_string_case_insens("", ""));
    EXPECT_TRUE(simple_fuzzy_match_string_case_insens("fB", "FooBar"));
    EXPECT_FALSE(simple_fuzzy_match_string_case_insens("bf", "FooBar"));
    EXPECT_FALSE(simple_fuzzy_match_string_case_insens("ooo", "FooBar"));
}
