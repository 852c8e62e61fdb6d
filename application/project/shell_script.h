// The variables of a build in a command line that a shell will read.
//
// A file may be called "a; rm b.c", so no value is ever written into the script. The script refers to a variable of the
// environment in its place, which a shell takes as it is, and as one word, inside and outside of quotes.
#pragma once

#include "ui/settings/value.h"

// The string in a "cmd" that is a script: all of it, or what follows "-c" in a shell's arguments. Null for none.
value* find_shell_script(value* command);

struct shell_script
{
    std::string text;
    std::map<std::string, std::string> environment; // "CORVANE_FILE" for "$file"
};

// A text that does not parse stays as it is.
shell_script expand_shell_script(const_substring text, const std::map<std::string, std::string>& variables);
