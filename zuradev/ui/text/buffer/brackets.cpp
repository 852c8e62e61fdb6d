#include "zuradev/ui/text/buffer/brackets.h"

#include "zuradev/ui/text/buffer/buffer_options.h"
#include "zuradev/ui/text/token/token_storage.h"

#include <bit>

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

} // namespace

NameFilter codeFilter()
{
    NameFilter filter;
    filter.excludeSelector = parse_selector("comment, string");
    return filter;
}

BracketPairs::BracketPairs(TokenStorage& text, unsigned mask) : text(text), mask(mask) {}

SelectionRegion BracketPairs::around(int64_t position, int distance)
{
    constexpr int64_t firstDistance = 100;

    position = text.clamped(position);
    const SelectionRegion reach(text.clamped(position - distance), text.clamped(position + distance));
    for (int64_t near = firstDistance;; near *= 2)
    {
        read({ std::max(position - near, reach.a), std::min(position + near, reach.b) });

        // A caret that touches a pair from outside counts as inside it.
        const int64_t start = position + (opensAt(position) == Forward        ? 1
                                          : opensAt(position - 1) == Backward ? -1
                                                                              : 0);
        const Found closing = closingFrom(start, reach.b), opening = openingBefore(start, reach.a);
        if (closing.kind && opening.kind)
            return opening.kind == closing.kind ? SelectionRegion(opening.position, closing.position + 1)
                                                : SelectionRegion();
        if ((!closing.kind && known.holds({ start, reach.b })) || (!opening.kind && known.holds({ reach.a, start })))
            return {};
    }
}

void BracketPairs::read(SelectionRegion region)
{
    if (known.holds(region))
        return;
    region = known.growTo(region, text.size());
    text.updateLexerState(region.b);

    kinds = {};
    TokenSequence::Location first = text.find(region.a);
    int64_t position = region.a - first.offset;
    for (auto token = first.token(); !token.atEnd() && position < region.b; position += token->length(), ++token)
    {
        const zevur::usubstring characters = token->text();
        for (size_t i = 0; i < characters.size(); ++i)
        {
            const Bracket bracket = bracketOf(characters[i], mask);
            if (!bracket.kind || !code.match(token->scope()))
                continue;
            Nesting& kind = kinds[size_t(std::countr_zero(bracket.kind))];
            kind.positions.push_back(position + int64_t(i));
            kind.opens.push_back(bracket.opens == Forward);
        }
    }
    for (Nesting& kind : kinds)
        kind.link();
}

void BracketPairs::Nesting::link()
{
    const int count = int(positions.size());
    closingFrom.assign(positions.size() + 1, count);
    for (int i = count; i-- > 0;)
    {
        const int partner = closingFrom[i + 1];
        closingFrom[i] = !opens[i] ? i : partner == count ? count : closingFrom[partner + 1];
    }
    openingBefore.assign(positions.size() + 1, -1);
    for (int i = 0; i < count; ++i)
    {
        const int partner = openingBefore[i];
        openingBefore[i + 1] = opens[i] ? i : partner < 0 ? -1 : openingBefore[partner];
    }
}

// The direction in which the inside of the bracket at that place lies, or 0.
int BracketPairs::opensAt(int64_t position) const
{
    for (const Nesting& kind : kinds)
        if (const auto at = std::ranges::lower_bound(kind.positions, position);
            at != kind.positions.end() && *at == position)
            return kind.opens[size_t(at - kind.positions.begin())] ? Forward : Backward;
    return 0;
}

BracketPairs::Found BracketPairs::closingFrom(int64_t position, int64_t limit) const
{
    Found nearest{ nullptr, limit };
    for (const Nesting& kind : kinds)
    {
        const auto next = std::ranges::lower_bound(kind.positions, position) - kind.positions.begin();
        const auto found = size_t(kind.closingFrom[size_t(next)]);
        if (found < kind.positions.size() && kind.positions[found] < nearest.position)
            nearest = { &kind, kind.positions[found] };
    }
    return nearest;
}

BracketPairs::Found BracketPairs::openingBefore(int64_t position, int64_t limit) const
{
    Found nearest{ nullptr, limit - 1 };
    for (const Nesting& kind : kinds)
    {
        const auto next = std::ranges::lower_bound(kind.positions, position) - kind.positions.begin();
        const int found = kind.openingBefore[size_t(next)];
        if (found >= 0 && kind.positions[size_t(found)] > nearest.position)
            nearest = { &kind, kind.positions[size_t(found)] };
    }
    return nearest;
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
