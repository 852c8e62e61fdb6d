#pragma once

#include "zuradev/ui/text/style/style.h"

#include <map>
#include <string>

// How a pair of brackets or tags is marked.
struct HighlightOptions
{
    enum Underline : uint32_t
    {
        noUnderline,
        solidUnderline,
        stippledUnderline,
        squigglyUnderline,
    };

    fcolor colour = { 0, 0, 0, 1 };
    Underline underline = noUnderline;
    bool foreground = false; // the characters themselves take the colour
};

// The colours of everything in a view that is not text. All but the two line highlights are opaque.
struct ColourScheme
{
    // The global settings of a scheme file, as they are written there.
    using Settings = std::map<std::string, std::string, std::less<>>;

    // The built-in scheme: black on white.
    ColourScheme();
    // What the settings leave out is derived from what they give, or is the built-in value.
    explicit ColourScheme(const Settings& settings);

    Style selectionStyle;
    Style inactiveSelectionStyle;
    Style highlightStyle;             // the matches of a search
    Style findHighlightStyle;         // the match that was found last
    bool transparentSelection = true; // selected text keeps its own colours

    HighlightOptions bracketsOptions;        // the caret is beside a bracket
    HighlightOptions bracketContentsOptions; // the caret is between two
    HighlightOptions tagsOptions;

    fcolor background = { 1, 1, 1, 1 };
    fcolor caret = { 0, 0, 0, 1 };
    fcolor selectionBorder = { 0, 0, 0.8f, 1 };
    fcolor lineHighlight = { 0.9f, 0.9f, 0.9f, 1 };
    fcolor inactiveLineHighlight = { 1, 1, 1, 1 };
    fcolor rulerColour = { 0.25f, 0.25f, 0.25f, 1 };
    fcolor gutter = { 1, 1, 1, 1 };
    fcolor gutterForeground = { 0, 0, 0, 1 };
    fcolor minimapBorder = { 0, 0, 0, 1 };
    fcolor guide = { 0, 0, 0, 1 };
    fcolor activeGuide = { 0, 0, 0, 1 };
    fcolor stackGuide = { 0, 0, 0, 1 };
    fcolor shadow = { 32 / 255.f, 32 / 255.f, 32 / 255.f, 1 };
    int32_t shadowWidth = 8;
};

// "#rgb", "#rgba", "#rrggbb", "#rrggbbaa" or a colour's name. Anything else gives four zeros, which is "unset".
color parseColour(const std::string& text);
inline bool isSet(color c)
{
    return c.packed() != 0;
}

// The opaque colour that c makes over the background.
fcolor blendedColour(color c, fcolor background);

// An opaque colour in which text shows on c.
fcolor inverseColour(fcolor c);
