#include "ui/widgets/elide_path.h"

#include "base/unicode.h"
#include "ui/font/texture_font.h"

#include <cmath>
#include <queue>

namespace
{

constexpr char32_t ellipsis = 0x2026;
constexpr char ellipsis_text[] = "…";

// What moves a character in the order of removal, in which the highest priority goes first.
constexpr int matched_priority = -55;
constexpr int slash_priority = -61;
constexpr int beside_gap_priority = 100;

constexpr int none = -1;

// The characters form a list from which some have been removed. A gap is a character that stands for an ellipsis.
class elision
{
public:
    elision(const_substring text, const_substring cost, texture_font* font, texture_font* match_font,
            const position_record& matched)
        : ellipsis_width(std::ceil(font->measure_glyph(ellipsis)))
    {
        for (const char* cursor = text.begin(); cursor != text.end();)
        {
            const char* start = cursor;
            const size_t offset = size_t(start - text.begin());
            const char32_t c = next_code_point(&cursor, text.end());
            const bool is_match = is_matched(matched, offset);
            const double advance = (is_match ? match_font : font)->measure_glyph(c);
            const int priority = int(std::ceil(advance)) + int8_t(cost[offset]) + (is_match ? matched_priority : 0) +
                                 (c == '/' ? slash_priority : 0);
            const int index = int(characters.size());
            characters.push_back({ { start, cursor }, advance, priority, is_match, false, index - 1, index + 1 });
            width += advance;
        }
        if (!characters.empty())
            characters.back().next = none;
    }

    void shorten_to(double limit)
    {
        if (width <= limit)
            return;
        for (int i = 1; i < int(characters.size()); ++i)
            candidates.push({ characters[i].priority, -i });

        // A character beside a gap stands in the queue twice, and its second turn is passed over.
        while (width > limit && !candidates.empty())
        {
            const int i = -candidates.top().second;
            candidates.pop();
            if (!characters[i].is_gone)
                remove(i);
        }
    }

    std::string text(position_record* matched) const
    {
        std::string result;
        matched->reset();
        for (int i = characters.empty() ? none : 0; i != none; i = characters[i].next)
        {
            const character& c = characters[i];
            if (c.is_match && !c.is_gone && result.size() < matched->size())
                matched->set(result.size());
            result += c.is_gone ? ellipsis_text : c.bytes.view();
        }
        return result;
    }

private:
    struct character
    {
        const_substring bytes;
        double advance;
        int priority;
        bool is_match;
        bool is_gone; // one that is still in the list is a gap
        int previous;
        int next;
    };

    bool is_gap(int i) const { return i != none && characters[i].is_gone; }

    // The character becomes a gap, and takes in those beside it.
    void remove(int i)
    {
        character& c = characters[i];
        c.is_gone = true;
        width += ellipsis_width - c.advance;
        for (const int neighbour : { c.previous, c.next })
            if (is_gap(neighbour))
                unlink_gap(neighbour);
            else if (neighbour > 0)
                candidates.push({ characters[neighbour].priority + beside_gap_priority, -neighbour });
    }

    void unlink_gap(int i)
    {
        const character& gap = characters[i];
        characters[gap.previous].next = gap.next;
        if (gap.next != none)
            characters[gap.next].previous = gap.previous;
        width -= ellipsis_width;
    }

    const double ellipsis_width;
    double width = 0;
    std::vector<character> characters;
    std::priority_queue<std::pair<int, int>> candidates; // priority and negated index: of equals the first goes first
};

} // namespace

std::string elide_path(const_substring text, const_substring cost, texture_font* font, texture_font* match_font,
                       double max_width, position_record* matched)
{
    elision shortened(text, cost, font, match_font, *matched);
    shortened.shorten_to(std::floor(max_width));
    return shortened.text(matched);
}
