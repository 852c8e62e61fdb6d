#pragma once

#include "ui/settings/value.h"

// Plugins see these numbers.
enum class context_operator : uint32_t
{
    equal,
    not_equal,
    regex_match,
    not_regex_match,
    regex_contains,
    not_regex_contains,
};

// One condition of a key binding. The control that knows the key decides what the rest means.
struct context_match
{
    // The answer for a key that has this value now, under "equal" and "not_equal". False for the other operators, and
    // for an operand of another kind.
    bool holds_for(const value& actual) const
    {
        if (actual.kind() != operand.kind())
            return false;
        return op == (actual == operand ? context_operator::equal : context_operator::not_equal);
    }

    bool operator==(const context_match&) const = default;

    std::string key;
    context_operator op = context_operator::equal;
    value operand = true;
    bool match_all = false; // it must hold for every selection, not just for one
};
