#pragma once

#include "ui/filter/filter_util.h"

class texture_font;

// Shortens a text from the inside with "…" until it fits: folders go first, matched characters and slashes last, the
// first character never. The cost is the text's cost string. The matched characters are measured in their own font,
// and the record is rewritten for the result.
std::string elide_path(const_substring text, const_substring cost, texture_font* font, texture_font* match_font,
                       double max_width, position_record* matched);

inline bool is_matched(const position_record& matched, size_t offset)
{
    return offset < matched.size() && matched[offset];
}
