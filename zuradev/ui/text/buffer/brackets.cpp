#include "zuradev/ui/text/buffer/brackets.h"

#include "zuradev/ui/text/buffer/buffer_options.h"
#include "zuradev/ui/text/token/token_storage.h"

namespace
{

constexpr int Forward = 1;
constexpr int Backward = -1;

struct Bracket
{
    unsigned kind = 0; // none
    int opens = 0;     // the direction in which its inside lies
};

Bracket bracketOf(wchar_t c, unsigned mask)
{
    auto ifWanted = [mask](BracketKind kind, int opens) { return mask & kind ? Bracket{ kind, opens } : Bracket{}; };
    switch (c)
    {
    case '(': return ifWanted(Parentheses, Forward);
    case ')': return ifWanted(Parentheses, Backward);
    case '{': return ifWanted(Braces, Forward);
    case '}': return ifWanted(Braces, Backward);
    case '[': return ifWanted(SquareBrackets, Forward);
    case ']': return ifWanted(SquareBrackets, Backward);
    case '<': return ifWanted(AngleBrackets, Forward);
    case '>': return ifWanted(AngleBrackets, Backward);
    default: return {};
    }
}

// The brackets of a text, as far as it has been lexed.
struct BracketScan
{
    struct Found
    {
        unsigned kind = 0;
        int64_t position = 0;
    };

    Bracket at(TokenStorage::iterator character) const
    {
        const Bracket bracket = bracketOf(*character, mask);
        return bracket.kind && filter.match(text.nameStack(character)) ? bracket : Bracket{};
    }

    Bracket at(int64_t position) const
    {
        return position >= 0 && position < text.size() ? at(text.iteratorAt(position)) : Bracket{};
    }

    // The first bracket between the start and the limit whose partner does not lie between the start and it.
    Found firstUnmatched(int64_t start, int64_t limit, int direction) const
    {
        int depths[AngleBrackets + 1] = {};
        for (auto next = text.iteratorAt(start); (limit - next.position()) * direction > 0;)
        {
            const auto character = direction == Forward ? next++ : --next;
            const Bracket bracket = at(character);
            if ((depths[bracket.kind] += bracket.opens * direction) < 0)
                return { bracket.kind, character.position() };
        }
        return {};
    }

    TokenStorage& text;
    NameFilter& filter;
    unsigned mask;
};

} // namespace

SelectionRegion extractBrackets(TokenStorage& text, NameFilter& filter, int64_t position, unsigned mask, int distance)
{
    position = text.clamped(position);
    const SelectionRegion reach(text.clamped(position - distance), text.clamped(position + distance));
    text.updateLexerState(reach.end());

    // A caret that touches a pair from outside counts as inside it.
    const BracketScan scan{ text, filter, mask };
    if (scan.at(position).opens == Forward)
        ++position;
    else if (scan.at(position - 1).opens == Backward)
        --position;

    const BracketScan::Found closing = scan.firstUnmatched(position, reach.b, Forward);
    if (!closing.kind)
        return {};
    const BracketScan::Found opening = scan.firstUnmatched(position, reach.a, Backward);
    return opening.kind == closing.kind ? SelectionRegion(opening.position, closing.position + 1) : SelectionRegion();
}

int countBrackets(TokenStorage& text, SelectionRegion region, unsigned mask, int64_t* where, NameFilter* filter)
{
    int depth = 0, lowestDepth = 0;
    int64_t lastOpening = 0, lowestClosing = 0;
    const int64_t end = text.clamped(region.end());
    for (auto character = text.iteratorAt(text.clamped(region.begin())); character.position() < end; ++character)
    {
        const int opens = bracketOf(*character, mask).opens;
        if (opens == 0 || (filter && !filter->match(text.nameStack(character))))
            continue;
        if (opens == Forward && depth == 0)
            lastOpening = character.position();
        depth += opens;
        if (depth < lowestDepth)
        {
            lowestDepth = depth;
            lowestClosing = character.position();
        }
    }
    if (depth != 0 && where)
        *where = depth < 0 ? lowestClosing : lastOpening;
    return depth;
}
