#pragma once

#include "zuradev/ui/text/scope/name_stack.h"

#include <optional>
#include <vector>

// Asks the function, which gets a scope as text, once for each scope of a grammar.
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
