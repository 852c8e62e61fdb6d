#pragma once

#include "ui/table/filter_source.h"

// Rows with a command's caption on the left, and its key on the right.
class command_palette_source final : public filter_source
{
public:
    // The keys lie in the arena: a text for each entry, which is empty for a command without a key.
    command_palette_source(std::vector<filter_entry>& entries, std::unique_ptr<memory_arena> arena,
                           std::vector<const_substring> keys);

    SP<control> create_control(int row) override;

private:
    const std::vector<const_substring> keys;
};
