#include "zuradev/ui/text/token/scope_extents.h"

#include "zuradev/ui/text/token/token_storage.h"

namespace
{

using TokenIterator = TokenSequence::TokenIterator;

bool isInside(const Token& token, NameStack scope)
{
    return token.scope() == scope || scopeText(token.scope()).begins_with(scopeText(scope));
}

size_t commonPrefixLength(NameStack a, NameStack b)
{
    const const_substring text = scopeText(a);
    return size_t(std::ranges::mismatch(text, scopeText(b)).in1 - text.begin());
}

} // namespace

SelectionRegion ScopeExtents::around(int64_t position, bool atPos)
{
    text.updateLexerState(text.size());
    position = text.clamped(position >= 1 && !atPos ? position - 1 : position);
    const TokenSequence::Location location = text.find(position);
    if (location.atEnd())
        return { 0, text.size() };

    const TokenIterator token = location.token();
    const SelectionRegion own = location.tokenRegion(position);
    if (const SelectionRegion run = runAround(token, own.a, token->scope()); run != own)
        return run;

    // A lone token, such as a string's quote, belongs with the neighbour whose scope is more like its own.
    const TokenIterator before = token.atBegin() ? text.tokens().end() : std::prev(token), after = std::next(token);
    const auto likeness = [&](TokenIterator neighbour) {
        return neighbour.atEnd() ? 0 : commonPrefixLength(token->scope(), neighbour->scope());
    };
    if (likeness(before) == likeness(after))
        return own;
    const NameStack scope = (likeness(before) > likeness(after) ? before : after)->scope();
    SelectionRegion run = own;
    if (!before.atEnd() && isInside(*before, scope))
        run = run.cover(runAround(before, own.a - before->length(), scope));
    if (!after.atEnd() && isInside(*after, scope))
        run = run.cover(runAround(after, own.b, scope));
    return run;
}

// The token, which is inside the scope, with all the neighbours that are too.
SelectionRegion ScopeExtents::runAround(TokenIterator token, int64_t start, NameStack scope)
{
    SelectionRegion& run = lastRuns[scope];
    if (run.a <= start && start < run.b)
        return run;
    run = { start, start + token->length() };
    for (TokenIterator before = token; !before.atBegin() && isInside(*--before, scope);)
        run.a -= before->length();
    for (TokenIterator after = std::next(token); !after.atEnd() && isInside(*after, scope); ++after)
        run.b += after->length();
    return run;
}
