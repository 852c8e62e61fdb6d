#include "zuradev/ui/text/scope/cached_by_scope.h"
#include "zuradev/ui/text/syntax/new_syntax.h"
#include "zuradev/ui/text/token/scope_extents.h"
#include "zuradev/ui/text/token/token_storage.h"

NameStack TokenStorage::nameStack(int64_t position)
{
    updateLexerState(position);
    return scopeAt(find(position == size() ? position - 1 : position));
}

SelectionRegion TokenStorage::extractScope(int64_t position, bool atPos)
{
    return ScopeExtents(*this).around(position, atPos);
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
