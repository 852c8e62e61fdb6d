#include "ui/filter/filter_entry.h"

#include "base/ascii.h"
#include "base/path.h"

namespace
{

constexpr int word_start_bonus = -85;
constexpr int extension_bonus = -40; // after a dot
constexpr int last_byte_bonus = -1;
constexpr int cost_per_word = 3;
constexpr int folder_cost = 40;

bool is_whitespace(char c)
{
    return c == ' ' || c == '\t' || c == '\n' || c == '\r';
}

bool is_word_gap(char c)
{
    return is_whitespace(c) || c == '-' || c == '_';
}

// An upper-case letter that follows none.
bool is_hump(char previous, char c)
{
    return ascii_lower(c) != c && ascii_lower(previous) == previous;
}

int64_t count_words(const_substring leaf)
{
    int64_t words = 0;
    char previous = ' ';
    for (char c : leaf)
    {
        bool after_separator = is_word_gap(previous) || previous == '.';
        words += (after_separator && !is_word_gap(c)) || is_hump(previous, c);
        previous = c;
    }
    return words;
}

// What the byte earns for beginning a word.
int bonus_of(char previous, char c)
{
    if (is_word_gap(previous) || previous == '/' || is_hump(previous, c))
        return word_start_bonus;
    return previous == '.' ? extension_bonus : 0;
}

} // namespace

filter_entry make_filter_entry(const_substring text, memory_arena* arena, bool lower)
{
    string_buffer scratch;
    return { dupstr(text, arena), dupstr(preprocess_filter(text, &scratch, lower, false), arena),
             dupstr(build_cost_string(text, &scratch), arena) };
}

void build_entries_from_catalogue_files(const std::vector<const catalogue::file*>& files,
                                        std::vector<filter_entry>* entries, memory_arena* arena)
{
    string_buffer path;
    for (const catalogue::file* file : files)
        entries->push_back(make_filter_entry(file->relative_path(&path), arena, true));
}

const_substring preprocess_filter(const_substring text, string_buffer* out, bool lower, bool drop_whitespace)
{
    out->clear();
    for (char c : text)
    {
        if (!is_whitespace(c))
            out->push_back(lower ? ascii_lower(c) : c);
        else if (!drop_whitespace)
            out->push_back(' ');
    }
    return *out;
}

const_substring build_cost_string(const_substring text, string_buffer* out)
{
    const int64_t slashes = std::ranges::count(text, '/');
    const const_substring leaf = slashes != 0 ? leaf_name(text) : text;
    const int64_t leaf_words = count_words(leaf);

    int64_t dir_cost = slashes + folder_cost; // falls with every folder, so that the nearest is the cheapest
    int64_t words_before = 0;                 // in this component of the path
    int64_t offset_in_word = 0;
    char previous = ' ';

    out->clear();
    for (const char& c : text)
    {
        int64_t cost = bonus_of(previous, c) + offset_in_word + cost_per_word * words_before + slashes;
        cost += &c < leaf.begin() ? dir_cost : leaf_words;
        cost += &c == &text.back() ? last_byte_bonus : 0;
        out->push_back(char(std::clamp<int64_t>(cost, INT8_MIN, INT8_MAX)));

        if (c == '/')
        {
            words_before = 0;
            --dir_cost;
        }
        bool ends_word = c == '/' || c == '.' || is_word_gap(c);
        words_before += ends_word;
        offset_in_word = ends_word ? 0 : offset_in_word + 1;
        previous = c;
    }
    return *out;
}
