#pragma once

#include "ui/table/table_data_source.h"

#include <vector>

// The rows of several sources, one source after the other. It owns none of them.
class concat_table_data_source : public table_data_source
{
public:
    concat_table_data_source();
    ~concat_table_data_source() override;

    // All three report the rows that come or go. Removing a source that is not here does nothing.
    void insert_source(int index, table_data_source* source, bool animate);
    void add_source(table_data_source* source, bool animate) { insert_source(num_sources(), source, animate); }
    void remove_source(table_data_source* source, bool animate);

    int num_sources() const { return int(proxies.size()); }
    // Which source holds the row, and as which of its own. Past the last row the outputs stay as they are.
    void lookup_source(int row, table_data_source** source, int* local);
    bool lookup_source_index(int row, int* index, int* local);
    // The source's first row, or -1 when it is not here.
    int calc_source_row_offset(const table_data_source* source);

    int get_num_rows() override;
    SP<control> create_control(int row) override;
    int get_row_indentation_level(int row) override;
    int get_row_num_children(int row) override;
    int get_row_parent(int row) override;
    bool is_expandable(int row) override;
    bool can_move_row(int row) override;
    // Moves a row only within its source. Parent -1 is the top level of that source.
    bool move_row(int from, int to, int parent) override;

private:
    class subscriber_proxy;

    template <class Result>
    Result ask(int row, Result (table_data_source::*query)(int), Result outside = {});
    int rows_before(const subscriber_proxy* proxy) const;

    std::vector<std::unique_ptr<subscriber_proxy>> proxies; // one for each source, in their order
};
