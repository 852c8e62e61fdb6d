#pragma once

#include "zuradev/ui/text/encoding/file_encoding.h"

#include <string>

class settings;

// The kinds of brackets, as bits of a mask.
enum BracketKind : unsigned
{
    Parentheses = 1,
    SquareBrackets = 2,
    Braces = 4,
    AngleBrackets = 8,
};

// The settings that say how one document is read and edited.
struct BufferOptions
{
    static constexpr int maxTabSize = 1024;

    // A key that is missing, or of another kind, leaves its option as it is. The bracket mask is made anew.
    void apply(const settings& layer);

    FileEncoding fallbackEncoding = FileEncoding::Windows1252;
    FileEncoding defaultEncoding = FileEncoding::Utf8; // for new documents
    std::wstring wordSeparators = L"\n\t ./\\()\"'-:,.;<>~!@#$%^&*|+=[]{}`~?";
    bool autoIndent = true;
    bool smartIndent = true;
    bool indentToBracket = false;
    bool trimAutomaticWhiteSpace = true;
    bool translateTabsToSpaces = false;
    bool useTabStops = true;
    int tabSize = 4; // from 1 to maxTabSize
    unsigned bracketMask = Parentheses;
};
