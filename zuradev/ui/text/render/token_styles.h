// The styles in which tokens are drawn that no colour scheme gives.
#pragma once

#include "zuradev/ui/text/style/style.h"

#include <unordered_map>

// The styles of misspelled words, for one frame. They last as long as this does.
class MisspellingStyles
{
public:
    // A word gets the underline of the base or, where that would be too small to see, its whole style.
    MisspellingStyles(const Style& base, bool wholeMisspellings) : base(base), wholeMisspellings(wholeMisspellings) {}

    const Style* misspellingStyleFor(const Style* style);

private:
    const Style base;
    const bool wholeMisspellings;
    std::unordered_map<const Style*, Style> variants;
};

// Neighbouring tokens get two shades of a colour, and neighbouring buffers two colours.
const Style* debugStyle(uint32_t buffer, uint32_t token);
