#pragma once

#include "base/substring.h"

// What a drag between the editor's own controls carries.
class drag_data
{
public:
    virtual ~drag_data() = default;

    // When the payload is of the named type, points *out at it and answers true.
    virtual bool extract(const_substring type, void** out) = 0;
};
