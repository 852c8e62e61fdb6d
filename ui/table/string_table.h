#pragma once

#include "ui/table/table_data_source.h"

#include <string>
#include <vector>

// A plain list of texts, which the user can reorder.
class string_table : public table_data_source
{
public:
    using iterator = std::vector<std::string>::const_iterator;

    iterator begin() const { return rows.begin(); }
    iterator end() const { return rows.end(); }

    void push_back(const std::string& text) { insert(end(), text); }
    void insert(iterator position, const std::string& text);
    void erase(iterator position);

    int get_num_rows() override { return int(rows.size()); }
    SP<control> create_control(int row) override;
    bool move_row(int from, int to, int parent) override;

private:
    std::vector<std::string> rows;
};
