#include "ui/table/filter_source.h"

#include "base/path.h"
#include "ui/table/entry_container.h"
#include "ui/table/filter_label_control.h"
#include "ui/table/filter_state.h"

#include <numeric>
#include <set>

namespace
{

constexpr int max_preselected_rows = 32;

constexpr double single_label_margin = 2;
constexpr double min_score_width = 32;
constexpr double score_margin = 8;
constexpr double score_top = 2;
constexpr double line_gap = 2;
constexpr double bottom_margin = 4;

// A row control borrows its class name, and may outlive the source that made it.
const char* lasting_class_name(const char* name, const char* suffix)
{
    static auto& names = *new std::set<std::string>;
    return names.insert(std::string(name) + suffix).first->c_str();
}

SP<filter_label_control> set_up(SP<filter_label_control> label, const char* theme_class, const_substring text,
                                const position_record& matched)
{
    label->set_theme_class_name(theme_class);
    label->text = text;
    label->matched = matched;
    label->calculate_bounds();
    return label;
}

} // namespace

filter_source::filter_source(std::vector<filter_entry>& given, std::unique_ptr<memory_arena> arena, const char* name)
    : label_class(lasting_class_name(name, "_label")), path_label_class(lasting_class_name(name, "_path_label")),
      score_label_class(lasting_class_name(name, "_score_label")), arena(std::move(arena))
{
    entries.swap(given);
    recalculate_filter();
}

void filter_source::update_filter(const_substring text)
{
    string_buffer buffer;
    const std::string_view wanted = preprocess_filter(text, &buffer, lower_filter, true).view();
    if (wanted == filter)
        return;
    const bool typed_on = wanted.starts_with(filter);
    filter = wanted;
    if (typed_on)
        refine_filter();
    else
        recalculate_filter();
}

int filter_source::entry_index_for_row(int row) const
{
    return row >= 0 && row < ranked_count() ? ranked[row].index : -1;
}

int filter_source::row_for_entry_index(int index) const
{
    if (index < 0 || size_t(index) >= scores.size() || scores[index] == no_fuzzy_match)
        return -1;
    return int(std::lower_bound(ranked.begin(), ranked.end(), ranked_entry{ scores[index], index }) - ranked.begin());
}

int filter_source::default_selected_row(const filter_state* state) const
{
    if (!state)
        return 0;
    int best_row = 0;
    size_t best_length = SIZE_MAX;
    for (const auto& [typed, item] : state->choices())
    {
        if (!typed.starts_with(filter))
            continue;
        for (int row = 0; row < std::min(ranked_count(), max_preselected_rows) && typed.size() < best_length; ++row)
            if (entry_for_row(row).text == item)
            {
                best_row = row;
                best_length = typed.size();
            }
    }
    return best_row;
}

void filter_source::recalculate_filter()
{
    report_begin_update();
    report_rows_erased(0, ranked_count(), false);
    scores.assign(entries.size(), 0);
    score_remaining_entries();
    rank_entries();
    report_rows_inserted(0, ranked_count(), false);
    report_end_update();
}

void filter_source::refine_filter()
{
    score_remaining_entries();
    report_begin_update();
    report_rows_without_match();
    rank_entries();
    report_rows_updated(0, ranked_count());
    report_end_update();
}

// In the entries' order, which is that of their texts in memory.
void filter_source::score_remaining_entries()
{
    for (size_t i = 0; i < entries.size(); ++i)
        if (scores[i] != no_fuzzy_match)
            scores[i] = fuzzy_match_string(filter, entries[i].filter_text, entries[i].cost, match_flags);
}

// From the last row to the first, and neighbours in one report.
void filter_source::report_rows_without_match()
{
    for (int end = ranked_count(); end > 0;)
    {
        int first = end;
        while (first > 0 && scores[ranked[first - 1].index] == no_fuzzy_match)
            --first;
        if (first < end)
            report_rows_erased(first, end - first, false);
        end = first - 1;
    }
}

// Scores lie within a few hundred for each character of the filter, so they are sorted by counting. Comparing a hundred
// thousand rows would take as long as matching them.
void filter_source::rank_entries()
{
    int32_t lowest = 0, highest = 0;
    for (const int32_t score : scores)
        if (score != no_fuzzy_match)
        {
            lowest = std::min(lowest, score);
            highest = std::max(highest, score);
        }

    std::vector<int> next_row(size_t(highest - lowest) + 2);
    for (const int32_t score : scores)
        if (score != no_fuzzy_match)
            ++next_row[score - lowest + 1];
    std::partial_sum(next_row.begin(), next_row.end(), next_row.begin());

    ranked.resize(next_row.back());
    for (size_t i = 0; i < scores.size(); ++i)
        if (scores[i] != no_fuzzy_match)
            ranked[next_row[scores[i] - lowest]++] = { scores[i], int32_t(i) };
}

position_record filter_source::matched_positions(int row) const
{
    position_record matched;
    filter_helper(entry_for_row(row), filter, &matched, match_flags);
    return matched;
}

SP<control> filter_source::create_control(int row)
{
    if (entry_index_for_row(row) < 0)
        return nullptr;
    return single_label_rows ? create_single_label_row(row) : create_path_row(row);
}

SP<control> filter_source::create_single_label_row(int row) const
{
    const auto label = set_up(make_filter_label(), label_class, entry_for_row(row).text, matched_positions(row));
    label->set_position({ single_label_margin, 0 });
    return new entry_container({ label->bounds().x2 + single_label_margin, label->bounds().y2 }, { label.get() });
}

SP<control> filter_source::create_path_row(int row) const
{
    const const_substring text = entry_for_row(row).text;
    const const_substring leaf = leaf_name(text);
    const position_record matched = matched_positions(row);
    const size_t leaf_offset = leaf.empty() ? 0 : size_t(leaf.begin() - text.begin());

    const auto name = set_up(make_large_filter_label(), label_class, leaf, matched >> leaf_offset);
    const auto path = set_up(make_filter_label(), path_label_class, text, matched);
    const auto score = set_up(make_large_filter_label(), score_label_class, {}, {});
    if (ranked[row].score < 0)
        score->set_number(-ranked[row].score);

    const double column = std::max(min_score_width, std::ceil(score->bounds().width())) + score_margin;
    name->set_position({ column, 0 });
    path->set_position({ column, name->bounds().height() + line_gap });
    score->set_position({ std::floor((column - score->bounds().width()) / 2), score_top });

    const point size = { std::max(name->bounds().x2, path->bounds().x2), path->bounds().y2 + bottom_margin };
    return new entry_container(size, { name.get(), path.get(), score.get() });
}
