#pragma once

#include "ui/settings/value_parser.h"

#include <stdexcept>

// The value of a text in which ' stands for ", as in  parsed("{'id': [1, 2]}"). Throws when it does not parse.
inline value parsed(std::string text)
{
    std::ranges::replace(text, '\'', '"');
    value v;
    if (!parse_value(text, &v))
        throw std::invalid_argument("not a value: " + text);
    return v;
}
