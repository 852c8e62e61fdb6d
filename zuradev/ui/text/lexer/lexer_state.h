#pragma once

#include "zuradev/core/usubstring.h"
#include "zuradev/ui/text/scope/name_stack.h"

#include <memory>
#include <vector>

class Lexer;
struct CompiledLexerContext;
struct CompiledMatch;

// The contexts that are open at a point of a text. A Lexer has one object for each such stack, which lives as long as
// it does, so states are compared by address.
struct LexerState
{
    // The state after a match of one of the context's patterns. A context that cannot be opened, because it lies too
    // deep or its end does not compile with these groups, leaves the state as it is.
    LexerState* after(const CompiledMatch& pattern, const std::vector<zevur::usubstring>& groups);

    // The base followed by a fragment from the context.
    NameStack scopeOf(NameStack fragment)
    {
        if (fragment && size_t(fragment->id) < scopeCache.size() && scopeCache[fragment->id])
            return scopeCache[fragment->id];
        return makeScope(fragment);
    }

    Lexer* lexer = nullptr;
    const CompiledLexerContext* context = nullptr;
    LexerState* parent = nullptr;
    int ancestors = 0;
    NameStack base = nullptr;  // the scopes outside the context
    NameStack inner = nullptr; // the scopes of text inside it that no pattern matches

private:
    LexerState* enter(const CompiledLexerContext& opened);
    NameStack makeScope(NameStack fragment);

    struct Child
    {
        int contextIndex;
        std::unique_ptr<LexerState> state;
    };

    std::vector<Child> children;       // in the order of their contexts
    std::vector<NameStack> scopeCache; // by the id of the fragment
};
