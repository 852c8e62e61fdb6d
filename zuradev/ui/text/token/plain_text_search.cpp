#include "zuradev/ui/text/token/plain_text_search.h"

#include "base/ascii.h"

namespace
{

// From so many tokens on, and from as many as are different, a look at all different ones pays.
constexpr size_t longSearch = 32 * 1024;
// Whether a token can go on with a longer text would take too long to find out.
constexpr size_t longText = 64;
// A search backwards reads so much at first, and then twice as much each time.
constexpr int64_t firstStretch = 4096;

} // namespace

PlainTextSearch::PlainTextSearch(const TokenSequence& text, const std::wstring& wanted, bool ignoreCase)
    : text(text), ignoreCase(ignoreCase), wanted(wanted)
{
    for (wchar_t& c : this->wanted)
        c = folded(c);
}

std::optional<int64_t> PlainTextSearch::first(SelectionRegion starts)
{
    std::optional<int64_t> found;
    visit(starts, [&](int64_t place) {
        found = place;
        return false;
    });
    return found;
}

std::optional<int64_t> PlainTextSearch::last(SelectionRegion starts)
{
    int64_t end = starts.b;
    for (int64_t stretch = firstStretch + 2 * length(); end > starts.a && isPossible; stretch *= 2)
    {
        const int64_t begin = std::max(starts.a, end - stretch);
        // Which of the places that overlap count is certain from the first on that overlaps none before.
        std::optional<int64_t> counted;
        int64_t previous = begin == starts.a ? begin - length() : begin - 1;
        bool any = false;
        visit({ begin, end }, [&](int64_t place) {
            if (place - previous >= length() || (counted && place - *counted >= length()))
                counted = place;
            previous = place;
            return any = true;
        });
        if (counted)
            return counted;
        if (begin == starts.a)
            break;
        if (!any)
            end = begin;
    }
    return std::nullopt;
}

template <class Visitor>
void PlainTextSearch::visit(SelectionRegion starts, Visitor visitor)
{
    if (starts.a >= starts.b || !isPossible)
        return;
    Place place = placeOf(starts.a);
    size_t matched = 0;
    while (place.start - int64_t(matched) < starts.b)
    {
        if (matched == 0)
            goToCandidate(place);
        if (place.index == place.node->tokenCount())
        {
            pass(*place.node);
            if (!place.node->next || !isPossible)
                return;
            place = { place.node->next, place.nodeStart + place.node->characters };
            continue;
        }

        const zevur::usubstring token = place.token().text();
        for (size_t i = size_t(std::max<int64_t>(0, starts.a - place.start)); i < token.size(); ++i)
        {
            matched = matchedAfter(matched, folded(token[i]));
            if (matched < wanted.size())
                continue;
            lastFound = place;
            if (const int64_t begin = place.start + int64_t(i) + 1 - length(); begin >= starts.b || !visitor(begin))
                return;
            matched = borderOf(matched);
        }
        place.passToken();
    }
}

PlainTextSearch::Place PlainTextSearch::placeOf(int64_t position) const
{
    const auto holds = [&](const Place& place) {
        return place.start <= position && position < place.nodeStart + place.node->characters;
    };
    Place place = lastFound && holds(*lastFound) ? *lastFound : [&] {
        TokenBuffer* const node = text.find(position).buffer;
        return Place{ node, node->calculateCharacterOffset() };
    }();
    while (place.index < place.node->tokenCount() && place.start + place.token().length() <= position)
        place.passToken();
    return place;
}

// Or to the end of the node.
void PlainTextSearch::goToCandidate(Place& place) const
{
    if (roles.empty())
        return;
    const std::span<const TokenId> ids = place.node->items();
    const auto isCandidate = [&](uint32_t i) {
        const uint8_t role = roles[ids[i]];
        return role & Holds || (role & Begins && (i + 1 == ids.size() || roles[ids[i + 1]] & GoesOn));
    };
    uint32_t next = place.index;
    while (next < ids.size() && !isCandidate(next))
        ++next;
    // Only then have the lengths before it to be fetched.
    if (next == ids.size())
        place.index = next;
    while (place.index < next)
        place.passToken();
}

void PlainTextSearch::pass(const TokenBuffer& node)
{
    tokensPassed += node.tokenCount();
    if (roles.empty() && tokensPassed > std::max(longSearch, text.tokenTable().size()))
        learnRoles();
}

void PlainTextSearch::learnRoles()
{
    const TokenTable& table = text.tokenTable();
    uint8_t all = 0;
    roles.resize(table.idLimit());
    table.forEachId([&](TokenId id) {
        const zevur::usubstring token = table[id].text();
        all |= roles[id] = roleAsFirst(token) | (canGoOnWith(token) ? GoesOn : 0);
    });
    isPossible = all & Holds || (all & Begins && all & GoesOn);
}

// The role of a token as the first of an occurrence, if it can be that.
uint8_t PlainTextSearch::roleAsFirst(zevur::usubstring token)
{
    size_t matched = 0;
    for (const wchar_t c : token)
        if ((matched = matchedAfter(matched, folded(c))) == wanted.size())
            return Holds;
    return matched > 0 ? Begins : 0;
}

// Behind any beginning of what is wanted.
bool PlainTextSearch::canGoOnWith(zevur::usubstring token) const
{
    if (wanted.size() > longText)
        return true;
    const auto goesOn = [&](size_t matched) {
        const size_t length = std::min(token.size(), wanted.size() - matched);
        size_t i = 0;
        while (i < length && folded(token[i]) == wanted[matched + i])
            ++i;
        return i == length;
    };
    size_t matched = 1;
    while (matched < wanted.size() && !goesOn(matched))
        ++matched;
    return matched < wanted.size();
}

// How much of what is wanted the text ends with when one more character has been read.
size_t PlainTextSearch::matchedAfter(size_t matched, wchar_t next)
{
    while (matched > 0 && wanted[matched] != next)
        matched = borderOf(matched);
    return matched + (wanted[matched] == next);
}

size_t PlainTextSearch::borderOf(size_t matched)
{
    while (borders.size() <= matched)
    {
        const wchar_t c = wanted[borders.size() - 1];
        size_t border = borders.back();
        while (border > 0 && wanted[border] != c)
            border = borders[border];
        borders.push_back(uint32_t(border + (wanted[border] == c)));
    }
    return borders[matched];
}

wchar_t PlainTextSearch::folded(wchar_t c) const
{
    if (!ignoreCase)
        return c;
    return c < 0x80 ? ascii_lower(c) : std::use_facet<std::ctype<wchar_t>>(locale).tolower(c);
}
