// What the tests of the editor window have in common.
#pragma once

#include "tests/support/editor_fixture.h"
#include "tests/support/value_literal.h"
#include "ui/settings/value_conversion.h"

using lines = std::vector<std::string>;

constexpr char one_group[] = "set_layout {'cols': [0, 1], 'rows': [0, 1], 'cells': [[0, 0, 1, 1]]}";
constexpr char two_columns[] =
    "set_layout {'cols': [0, 0.5, 1], 'rows': [0, 1], 'cells': [[0, 0, 1, 1], [1, 0, 2, 1]]}";

// Opens a file of each name in the focused group. One whose name is followed by "*" is then typed into.
inline void open_tabs(editor_fixture& f, const lines& names)
{
    for (const std::string& name : names)
    {
        f.open(name.substr(0, name.find('*')));
        if (name.ends_with('*'))
            f.shown.type("x");
    }
}
