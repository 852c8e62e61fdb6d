#pragma once

#include "px/color.h"

// How the text of a scope looks.
struct Style
{
    Style() = default;
    explicit Style(const fcolor& foreground) : foreground(foreground) {}

    bool operator==(const Style&) const = default;

    fcolor foreground = { 0, 0, 0, 1 };
    fcolor background = { 1, 1, 1, 1 };
    fcolor underlineColour = { 0, 0, 0, 1 };
    bool defaultBackground = true; // the view's own background shows, so none is drawn
    bool underline = false;
    bool bold = false;
    bool italic = false;
};
