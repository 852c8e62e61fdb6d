#include "zuradev/ui/text/token/plain_text_search.h"

#include "base/ascii.h"

namespace
{

// From so many tokens on, and from as many as are different, a look at all different ones pays.
constexpr size_t longSearch = 32 * 1024;
// Whether a token can go on with a longer text would take too long to find out.
constexpr size_t longText = 64;

} // namespace

PlainTextSearch::PlainTextSearch(const TokenSequence& text, const std::wstring& wanted, bool ignoreCase)
    : text(text), ignoreCase(ignoreCase), wanted(wanted)
{
    for (wchar_t& c : this->wanted)
        c = folded(c);
}

std::optional<int64_t> PlainTextSearch::first(SelectionRegion starts)
{
    if (starts.a >= starts.b)
        return std::nullopt;
    const bool goesOn =
        lastFound && lastFound->start <= starts.a && starts.a < lastFound->nodeStart + lastFound->node->characters;
    Place place = goesOn ? *lastFound : nodeAt(starts.a);
    while (place.start < starts.b && isPossible)
    {
        goToCandidate(place);
        if (place.index == place.node->tokenCount())
        {
            pass(*place.node);
            if (!place.node->next)
                break;
            place = { place.node->next, place.nodeStart + place.node->characters };
        }
        else if (const std::optional<int64_t> found = findInToken(place, starts))
        {
            lastFound = place;
            return found;
        }
        else
            place.passToken();
    }
    return std::nullopt;
}

std::optional<int64_t> PlainTextSearch::last(SelectionRegion starts)
{
    if (starts.a >= starts.b)
        return std::nullopt;
    for (Place node = nodeAt(starts.b - 1); isPossible;)
    {
        std::optional<int64_t> found;
        Place place = node;
        for (goToCandidate(place); place.index < place.node->tokenCount() && place.start < starts.b;
             goToCandidate(place))
        {
            SelectionRegion rest = starts;
            while (const std::optional<int64_t> next = findInToken(place, rest))
            {
                found = next;
                rest.a = *next + 1;
            }
            place.passToken();
        }
        if (found)
            return found;

        pass(*node.node);
        if (!node.node->prev || node.nodeStart <= starts.a)
            break;
        node = { node.node->prev, node.nodeStart - node.node->prev->characters };
    }
    return std::nullopt;
}

PlainTextSearch::Place PlainTextSearch::nodeAt(int64_t position) const
{
    TokenBuffer* const node = text.find(position).buffer;
    return { node, node->calculateCharacterOffset() };
}

// Or to the end of the node.
void PlainTextSearch::goToCandidate(Place& place) const
{
    const std::span<const TokenId> ids = place.node->items();
    const auto isCandidate = [&](uint32_t i) {
        if (roles.empty())
            return startIn((*place.node)[i].text()) != 0;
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
        all |= roles[id] = startIn(token) | (canGoOnWith(token) ? GoesOn : 0);
    });
    isPossible = all & Holds || (all & Begins && all & GoesOn);
}

// The role of a token as the first of an occurrence, if it can be that.
uint8_t PlainTextSearch::startIn(zevur::usubstring token) const
{
    uint8_t role = 0;
    for (size_t i = 0; i < token.size(); ++i)
        if (folded(token[i]) == wanted[0] && continues(0, token.substr(i)))
            role |= token.size() - i >= wanted.size() ? Holds : Begins;
    return role;
}

bool PlainTextSearch::canGoOnWith(zevur::usubstring token) const
{
    if (wanted.size() > longText)
        return true;
    size_t matched = 1;
    while (matched < wanted.size() && !continues(matched, token))
        ++matched;
    return matched < wanted.size();
}

std::optional<int64_t> PlainTextSearch::findInToken(const Place& place, SelectionRegion starts) const
{
    const int64_t end = std::min(starts.b, place.start + place.token().length());
    for (int64_t at = std::max(starts.a, place.start); at < end; ++at)
        if (occursAt({ place.node, place.index }, size_t(at - place.start)))
            return at;
    return std::nullopt;
}

bool PlainTextSearch::occursAt(TokenSequence::TokenIterator token, size_t offset) const
{
    for (size_t matched = 0; !token.atEnd(); ++token, offset = 0)
    {
        const zevur::usubstring part = token->text().substr(offset);
        if (!continues(matched, part))
            return false;
        matched += part.size();
        if (matched >= wanted.size())
            return true;
    }
    return false;
}

// Whether the text agrees with what is wanted behind so many characters, as far as both go.
bool PlainTextSearch::continues(size_t matched, zevur::usubstring part) const
{
    const size_t length = std::min(part.size(), wanted.size() - matched);
    for (size_t i = 0; i < length; ++i)
        if (folded(part[i]) != wanted[matched + i])
            return false;
    return true;
}

wchar_t PlainTextSearch::folded(wchar_t c) const
{
    if (!ignoreCase)
        return c;
    return c < 0x80 ? ascii_lower(c) : std::use_facet<std::ctype<wchar_t>>(locale).tolower(c);
}
