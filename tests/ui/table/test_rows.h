// A source and a subscriber for the tests of lists, trees and tab strips.
#pragma once

#include "ui/table/table_data_source.h"
#include "ui/widgets/label_control.h"

#include <sstream>

inline std::string joined(const std::vector<std::string>& words)
{
    std::string text;
    for (const std::string& word : words)
        text += (text.empty() ? "" : " ") + word;
    return text;
}

// Rows written as words, each with a dot in front for every level: "a .b ..c d". A row's control is a box of 50 by 18.
class outline_source : public table_data_source
{
public:
    struct item : control
    {
        explicit item(std::string name) : name(std::move(name)) {}
        control_size calculate_size() override
        {
            ++times_measured;
            return { .preferred = size };
        }
        const std::string name;
        point size = { 50, 18 };
        int times_measured = 0;
    };

    explicit outline_source(const std::string& words = "") { insert(0, words); }
    // "0 1 2 ..."
    explicit outline_source(int count)
    {
        for (int i = 0; i < count; ++i)
            rows.push_back(std::to_string(i));
    }

    void insert(int first, const std::string& words, bool animate = false)
    {
        std::istringstream in(words);
        const std::vector<std::string> added(std::istream_iterator<std::string>(in), {});
        rows.insert(rows.begin() + first, added.begin(), added.end());
        report_rows_inserted(first, int(added.size()), animate);
    }
    void erase(int first, int count, bool animate = false)
    {
        rows.erase(rows.begin() + first, rows.begin() + first + count);
        report_rows_erased(first, count, animate);
    }
    using table_data_source::report_begin_update, table_data_source::report_end_update;
    using table_data_source::report_rows_updated;

    int get_num_rows() override { return int(rows.size()); }
    SP<control> create_control(int row) override
    {
        ++controls_made;
        return new item(rows.at(row));
    }
    int get_row_indentation_level(int row) override { return int(rows.at(row).find_first_not_of('.')); }
    int get_row_num_children(int row) override
    {
        int end = row + 1;
        while (end < get_num_rows() && get_row_indentation_level(end) > get_row_indentation_level(row))
            ++end;
        return end - row - 1;
    }
    int get_row_parent(int row) override
    {
        int parent = row - 1;
        while (parent >= 0 && get_row_indentation_level(parent) >= get_row_indentation_level(row))
            --parent;
        return parent;
    }
    // The row takes along what lies below it.
    bool move_row(int from, int to, int parent) override
    {
        last_move = { from, to, parent };
        const int count = 1 + get_row_num_children(from);
        const int first = from < to ? to + get_row_num_children(to) + 1 - count : to;
        const std::string moved = joined({ rows.begin() + from, rows.begin() + from + count });
        report_begin_update();
        erase(from, count);
        insert(first, moved);
        report_end_update();
        return true;
    }

    std::vector<std::string> rows;
    std::vector<int> last_move;
    int controls_made = 0;
};

// What a row's control shows.
inline std::string name_of(const control* content)
{
    if (const auto* label = dynamic_cast<const label_control*>(content))
        return label->get_text();
    return dynamic_cast<const outline_source::item&>(*content).name;
}

inline std::string names_of(table_data_source& source)
{
    std::vector<std::string> names;
    for (int row = 0; row < source.get_num_rows(); ++row)
        names.push_back(name_of(source.create_control(row).get()));
    return joined(names);
}

// Writes down what it hears, as in "( +2,1 -0,3 ~1,1 )".
class report_log : public table_data_source::subscriber
{
public:
    explicit report_log(table_data_source* source) { source->set_subscriber(this); }

    // Since the last call.
    std::string take() { return joined(std::exchange(reports, {})); }

    void begin_update() override { reports.push_back("("); }
    void end_update() override { reports.push_back(")"); }
    void rows_inserted(int first, int count, bool) override { note('+', first, count); }
    void rows_erased(int first, int count, bool) override { note('-', first, count); }
    void rows_updated(int first, int count) override { note('~', first, count); }

private:
    void note(char kind, int first, int count)
    {
        reports.push_back(kind + std::to_string(first) + ',' + std::to_string(count));
    }

    std::vector<std::string> reports;
};
