#pragma once

#include "zuradev/ui/text/scope/name_stack.h"
#include "zuradev/ui/text/token/token_sequence.h"

#include <unordered_map>

class TokenStorage;

// How far the scopes of a text reach, which does not change meanwhile. It remembers what it has found, so asking for
// each of many carets costs one walk through the text.
class ScopeExtents
{
public:
    explicit ScopeExtents(TokenStorage& text) : text(text) {}

    // The extent of the scope of the character at the position or, without atPos, of the one before it.
    SelectionRegion around(int64_t position, bool atPos);

private:
    SelectionRegion runAround(TokenSequence::TokenIterator token, int64_t start, NameStack scope);

    TokenStorage& text;
    std::unordered_map<NameStack, SelectionRegion> lastRuns;
};
