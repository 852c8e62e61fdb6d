#pragma once

#include "zuradev/ui/text/selection/selection_set.h"

#include <string>

class TokenStorage;

// The matches of a regular expression in and around the text on screen. Scrolling searches only what is new.
class VisibleMatches
{
public:
    void setPattern(const std::wstring& newPattern);
    void textChanged() { dirty = true; }
    const SelectionSet& in(const TokenStorage& text, SelectionRegion visible);

private:
    void search(const TokenStorage& text, SelectionRegion visible);

    std::wstring pattern;
    bool dirty = false;
    SelectionSet matches;
    SelectionRegion searched;
};
