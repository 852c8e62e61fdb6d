#pragma once

#include <string>

struct shell_result
{
    int exit_status;
    std::string output; // standard output and standard error

    bool operator==(const shell_result&) const = default;
};

// Runs a command line of the shell to its end, with nothing on standard input.
shell_result run_shell(const std::string& command);

// The text as one word of a command line.
std::string shell_word(const std::string& text);
