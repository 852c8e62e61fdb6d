#pragma once

#include "application/find/literal_finder.h"

#include <functional>
#include <memory>

// What find in files looks for. It finds the matches that a document would, but passes over the files and lines that
// lack the plain text of which every match must hold a piece. One thread at a time.
class file_pattern
{
public:
    // The flags are those of find_replace.h. Throws RegexError.
    file_pattern(const std::wstring& text, unsigned flags);
    ~file_pattern();

    // As byte_filter::may_hold.
    bool may_match(std::string_view bytes, FileEncoding encoding, FileEncoding fallback);

    // Tells where each match begins, for as long as the function answers true. Throws when it grows too complex.
    using match_function = std::function<bool(size_t position)>;
    void find_all(std::wstring_view text, const match_function& found) const;

private:
    struct compiled;

    bool find_in_range(std::wstring_view text, size_t start, size_t end, const match_function& found) const;

    const std::unique_ptr<compiled> pattern;
};
