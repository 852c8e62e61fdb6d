#pragma once

#include "zuradev/ui/text/scope/name_stack.h"
#include "zuradev/ui/text/scope/scope_selector.h"

// Tells whether a scope passes a pair of selectors, and remembers the answer by the scope's id.
class NameFilter
{
public:
    // Every scope passes.
    NameFilter() = default;
    NameFilter(const char* include, const char* exclude);

    bool match(NameStack name);

    // To be called when the scopes begin to come from another grammar, in which the ids mean other names.
    void resetNameCache() { nameCache.clear(); }

    std::unique_ptr<selector_node> includeSelector; // what it matches passes in any case
    std::unique_ptr<selector_node> excludeSelector;

private:
    enum class Answer : uint8_t
    {
        Unknown,
        Passes,
        Refused
    };

    bool passes(const_substring scope) const;

    std::vector<Answer> nameCache;
};
