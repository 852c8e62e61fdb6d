// The variables of a build in a command line that a shell will read, perhaps as another user or on another machine.
//
// A plain value, such as "/home/ann/main.c", stands in the line itself. A file may also be called "a; rm b.c", so any
// other value is quoted at the head of the line, and its place refers to that. A shell that does not find it stops,
// and so does one that asks for a variable without a value: "rm -rf $project_path/build" never becomes "rm -rf /build".
#pragma once

#include "ui/settings/value.h"

// The string in a "cmd" that is a script: all of it, or what a shell gets with its option "-c". Null for none.
value* find_shell_script(value* command);

// "$(...)", "$HOME" and all else that is no variable of the editor's stays for the shell.
std::string expand_shell_script(const_substring script, const std::map<std::string, std::string>& variables);
