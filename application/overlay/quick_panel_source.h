#pragma once

#include "ui/table/filter_source.h"

class filter_label_control;

// Rows that show their entry in large letters, and any further lines below it in small ones.
class quick_panel_source final : public filter_source
{
public:
    // One column for each further line, with a text for each entry. The texts lie in the arena.
    using line_table = std::vector<std::vector<const_substring>>;

    quick_panel_source(std::vector<filter_entry>& entries, std::unique_ptr<memory_arena> arena, const char* name,
                       line_table further_lines, bool monospace);

    SP<control> create_control(int row) override;

private:
    const line_table further_lines;
    const bool monospace;
};

// The label of a row's first line.
SP<filter_label_control> make_quick_panel_label(bool monospace);
