#pragma once

#include "zuradev/ui/text/style/selector_styler.h"

// One holder's access to a shared colour scheme, which remembers the style of every scope that it was asked for.
class Styler : public ref_counted
{
public:
    explicit Styler(SP<SelectorStyler> scheme) : selectorStyler(std::move(scheme)) {}

    // The style lives as long as the colour scheme.
    const Style* style(NameStack name)
    {
        const size_t slot = name ? size_t(name->id) + 1 : 0;
        if (slot >= nameCache.size())
            nameCache.resize(slot + 1);
        if (!nameCache[slot])
            nameCache[slot] = selectorStyler->calculateStyle(name);
        return nameCache[slot];
    }

    // Scopes are remembered by their ids: call this before those of another grammar's table come.
    void resetNameCache() { nameCache.clear(); }

    const ColourScheme& colourScheme() const { return selectorStyler->colourScheme; }

    // Two stylers show the same colour scheme when they share this.
    const SP<SelectorStyler> selectorStyler;

private:
    std::vector<const Style*> nameCache; // by id + 1; null for a scope that has not been seen
};
