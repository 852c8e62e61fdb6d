#pragma once

#include "ui/filter/filter_util.h"
#include "ui/table/table_data_source.h"

class filter_state;

// The rows of a list that narrows as the user types: the entries that match the filter, the best first.
class filter_source : public table_data_source
{
public:
    struct ranked_entry
    {
        int32_t score;
        int32_t index; // into the entries

        auto operator<=>(const ranked_entry&) const = default;
    };

    // Takes the entries out of the vector, and owns the arena that holds their texts. The theme classes of its labels
    // begin with the name.
    filter_source(std::vector<filter_entry>& entries, std::unique_ptr<memory_arena> arena, const char* name);

    // White space in the text is ignored. Typing on looks only at the entries that still match.
    void update_filter(const_substring text);
    // The filter in the form that is matched, and that a filter_state records.
    const std::string& get_filter() const { return filter; }

    const std::vector<filter_entry>& get_entries() const { return entries; }
    // -1 for a row that does not exist, and for an entry that does not match.
    int entry_index_for_row(int row) const;
    int row_for_entry_index(int index) const;
    // The row that the user chose before for this filter or a longer one, if it is among the first; else 0. The state
    // may be null.
    int default_selected_row(const filter_state* state) const;

    int get_num_rows() override { return ranked_count(); }
    SP<control> create_control(int row) override;
    bool can_move_row(int) override { return false; }

    // The owner sets these right after construction.
    bool single_label_rows = false; // a row shows only its text, else score, name and path
    bool lower_filter = true;
    uint32_t match_flags = 0;

protected:
    // For sources that make row controls of their own.
    const filter_entry& entry_for_row(int row) const { return entries[ranked[row].index]; }
    position_record matched_positions(int row) const;

    // They last as long as the program, as theme class names must.
    const char* const label_class;
    const char* const path_label_class;
    const char* const score_label_class;

private:
    int ranked_count() const { return int(ranked.size()); }
    void recalculate_filter();
    void refine_filter();
    void score_remaining_entries();
    void report_rows_without_match();
    void rank_entries();
    SP<control> create_single_label_row(int row) const;
    SP<control> create_path_row(int row) const;

    std::unique_ptr<memory_arena> arena;
    std::vector<filter_entry> entries;
    std::vector<int32_t> scores;      // of each entry
    std::vector<ranked_entry> ranked; // the rows, in ascending order
    std::string filter;
};
