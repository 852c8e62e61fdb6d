#pragma once

#include "application/find/literal_finder.h"

#include <functional>
#include <memory>

// What find in files looks for. It finds the matches that a search in a document would, but skips the files and lines
// that hold none of the plain texts of which every match needs one. Only one thread at a time may use it.
class file_pattern
{
public:
    // The flags are those of find_replace.h. Throws RegexError.
    file_pattern(const std::wstring& text, unsigned flags);
    ~file_pattern();

    // Whether a file of these bytes can have a match. The encodings are those of byte_filter::may_hold.
    bool may_match(std::string_view bytes, FileEncoding encoding, FileEncoding fallback);

    // Calls the function with the start of each match, until it answers false. Throws when that grows too complex.
    using match_function = std::function<bool(size_t position)>;
    void find_all(std::wstring_view text, const match_function& found) const;

private:
    struct compiled;

    bool find_in_range(std::wstring_view text, size_t start, size_t end, const match_function& found) const;

    const std::unique_ptr<compiled> pattern;
};
