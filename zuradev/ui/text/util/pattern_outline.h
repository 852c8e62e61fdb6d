#pragma once

#include <string>
#include <vector>

// What can be said of every match of a pattern without searching. Whatever is in doubt is left unsaid.
struct PatternOutline
{
    static PatternOutline ofText(std::wstring_view text);
    static PatternOutline ofRegex(std::wstring_view pattern); // in Perl's syntax, and one that compiles

    // Unless the list is empty, a match holds one of these. Decoding a file cannot bring one about whose bytes are
    // not there.
    std::vector<std::wstring> required;

    // A match lies in one line, and that line alone decides.
    bool withinLine = false;
};
