// Finding plain texts quickly, in a text or in the bytes of a file that is not decoded.
#pragma once

#include "zuradev/ui/text/encoding/file_encoding.h"

#include <map>
#include <vector>

// A text to look for: for each of its places, the characters that may stand there.
using literal = std::vector<std::wstring>;

// With ignore_case, each character stands for all that have its lower case.
literal make_literal(std::wstring_view text, bool ignore_case);

// Looks for any of several literals, in which each character has some spellings in units of Char.
template <class Char>
class literal_finder
{
public:
    using view = std::basic_string_view<Char>;
    using spellings = std::vector<std::basic_string<Char>>;

    // Adds a literal. A search looks for its anchor, the index of a rare character, and then at the neighbours.
    void add(std::vector<spellings> characters, size_t anchor);

    // The first position, from the start on, at which the anchor of an occurrence ends; or npos.
    size_t find(view text, size_t start) const;

    // Whether this one finds all that the other would. False when in doubt.
    bool covers(const literal_finder& other) const;

private:
    struct needle
    {
        size_t find(view text, size_t start, size_t end) const;
        bool surrounds(view before, view after) const;

        std::vector<spellings> characters;
        size_t anchor;
    };

    std::vector<needle> needles;
};

literal_finder<wchar_t> make_text_finder(const std::vector<literal>& literals);

// Tells from the bytes of a file whether its text can hold one of the literals.
class byte_filter
{
public:
    explicit byte_filter(std::vector<literal> literals) : literals(std::move(literals)) {}

    // The encoding is the answer of detectEncodingFromHeader: Undefined for a file in UTF-8 or in the fallback.
    bool may_hold(std::string_view bytes, FileEncoding encoding, FileEncoding fallback);

private:
    const literal_finder<char>& finder_for(FileEncoding encoding);

    const std::vector<literal> literals;
    std::map<FileEncoding, literal_finder<char>> finders;
};
