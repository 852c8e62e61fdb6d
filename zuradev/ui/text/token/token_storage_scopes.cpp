#include "zuradev/ui/text/token/token_storage.h"

namespace
{

using TokenIterator = TokenStorage::TokenIterator;

// The token's region, with all the neighbours whose scopes begin with that text.
SelectionRegion extendOverScope(TokenIterator token, SelectionRegion region, NameStack scope)
{
    auto isInside = [&](const Token& other) { return scopeText(other.scope()).begins_with(scopeText(scope)); };
    for (TokenIterator before = token; !before.atBegin() && isInside(*--before);)
        region.a -= before->length();
    for (TokenIterator after = std::next(token); !after.atEnd() && isInside(*after); ++after)
        region.b += after->length();
    return region;
}

size_t commonPrefixLength(NameStack a, NameStack b)
{
    const_substring text = scopeText(a);
    return std::ranges::mismatch(text, scopeText(b)).in1 - text.begin();
}

// Asks the function once for each scope.
template <class Function>
auto cachedByScope(Function decide)
{
    using Answer = decltype(decide(const_substring()));
    return [decide, answers = std::vector<std::optional<Answer>>()](NameStack scope) mutable {
        size_t slot = scope ? scope->id + 1 : 0;
        if (slot >= answers.size())
            answers.resize(slot + 1);
        if (!answers[slot])
            answers[slot] = decide(scopeText(scope));
        return *answers[slot];
    };
}

} // namespace

NameStack TokenStorage::nameStack(int64_t position)
{
    updateLexerState(position);
    return scopeAt(find(position == size() ? position - 1 : position));
}

SelectionRegion TokenStorage::extractScope(int64_t position, bool atPos)
{
    updateLexerState(size());
    position = clamped(position >= 1 && !atPos ? position - 1 : position);
    Location location = find(position);
    if (location.atEnd())
        return { 0, size() };

    TokenIterator token = location.token();
    SelectionRegion own = location.tokenRegion(position);
    if (SelectionRegion extended = extendOverScope(token, own, token->scope()); extended != own)
        return extended;

    // A lone token, such as a string's quote, belongs with the neighbour whose scope is more like its own.
    NameStack before = token.atBegin() ? nullptr : std::prev(token)->scope();
    NameStack after = std::next(token).atEnd() ? nullptr : std::next(token)->scope();
    size_t likeBefore = commonPrefixLength(token->scope(), before);
    size_t likeAfter = commonPrefixLength(token->scope(), after);
    return likeBefore == likeAfter ? own : extendOverScope(token, own, likeBefore > likeAfter ? before : after);
}

uint64_t TokenStorage::scoreSelector(int64_t position, const std::string& selector)
{
    updateLexerState(position);
    auto& parsed = selectorCache[selector];
    if (!parsed)
        parsed = parse_selector(selector.c_str());
    return parsed->match(scope_segments(scopeText(scopeAt(find(position)))));
}

int64_t TokenStorage::findBySelector(int64_t position, const selector_node* selector, bool forward, int64_t limit)
{
    position = clamped(position);
    limit = std::clamp<int64_t>(limit, 0, size() + 1);
    updateLexerState(forward ? position + limit : position);

    auto matches = cachedByScope([&](const_substring scope) { return selector->match(scope_segments(scope)) != 0; });
    auto qualifies = [&](const Token& token) {
        return matches(token.scope()) && token.text() != L"/" && !(forward && token.text() == L" ");
    };

    Location location = find(position);
    TokenIterator token = location.token();
    int64_t start = position - location.offset;
    if (forward)
    {
        for (; !token.atEnd() && start < position + limit; start += token->length(), ++token)
            if (start >= position && qualifies(*token))
                return start;
        return -1;
    }

    if (token.atEnd())
        return -1;
    while (!qualifies(*token))
    {
        if (token.atBegin())
            return -1;
        start -= (--token)->length();
        if (start <= position - limit)
            return -1;
    }
    return start;
}

void TokenStorage::findByScopes(const selector_set& include, const selector_set& exclude,
                                std::vector<std::pair<SelectionRegion, int>>& out)
{
    if (include.empty())
        return;
    updateLexerState(size());

    auto bestSelector =
        cachedByScope([&](const_substring scope) { return exclude.match(scope) ? -1 : include.best_match(scope); });
    int previous = -1;
    int64_t position = 0;
    for (const Token& token : buffers)
    {
        int index = bestSelector(token.scope());
        if (index >= 0 && index != previous)
            out.emplace_back(SelectionRegion(position, position), index);
        position += token.length();
        if (index >= 0)
            out.back().first.b = position;
        previous = index;
    }
}

NameStack TokenStorage::scopeAt(Location location)
{
    return location.atEnd() ? realisedLexer(syntax_).rootScope() : location.token()->scope();
}
