#include "zuradev/ui/text/buffer/visible_matches.h"

#include "base/log.h"
#include "zuradev/ui/text/token/text_search.h"
#include "zuradev/ui/text/token/token_storage.h"

void VisibleMatches::setPattern(const std::wstring& newPattern)
{
    if (newPattern == pattern)
        return;
    pattern = newPattern;
    dirty = true;
}

const SelectionSet& VisibleMatches::in(const TokenStorage& text, SelectionRegion visible)
{
    if (std::exchange(dirty, false) || !visible.intersects(searched))
    {
        matches.clear();
        search(text, visible);
        searched = visible;
    }
    else if (!searched.contains(visible))
    {
        search(text, visible);
        searched = visible.cover(searched);
    }
    return matches;
}

void VisibleMatches::search(const TokenStorage& text, SelectionRegion visible)
try
{
    if (pattern.empty())
        return;

    // The ends of a slice pass for word boundaries, so it reaches one character beyond the matches that count.
    const SelectionRegion area(visible.begin() - std::ssize(pattern), visible.end() + std::ssize(pattern));
    SelectionSet found;
    text.findAllWithin(pattern, 0, SelectionSet({ area.a - 1, area.b + 1 }), found);
    for (SelectionRegion match : found)
        if (area.contains(match))
            matches.add(match);
}
catch (const RegexError& error)
{
    log_helper() << "regex error: " << error.what();
}
