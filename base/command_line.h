#pragma once

#include "base/string_buffer.h"

#include <vector>

// The arguments of either program.
struct command_line
{
    std::vector<std::string> files;    // absolute paths, and "-" for standard input
    std::vector<std::string> projects; // absolute paths
    std::vector<std::string> commands;
    bool debug = false;
    bool single_instance = true;
    bool new_window_requested = false;
    bool add_to_window = false;
    bool wait_for_close = false;
    bool background = false;
    bool stay = false;
    bool show_help = false;
    bool show_version = false;

    bool operator==(const command_line&) const = default;
};

// Unknown options are ignored, and all that follows a "--" is a path. False, after a line on standard error, for a
// relative path when the current folder has been deleted.
bool parse_command_line(int argc, char** argv, command_line* out);

// The form in which a command line travels to the editor. "background" and "stay" are not in it.
void serialise_command_line(const command_line* cl, string_buffer* out);
// False, with out untouched, for another version or an absurd size. Flags beyond the end of the data stay as they are.
[[nodiscard]] bool deserialise_command_line(size_t size, const char* data, command_line* out);

// Prints the usage or the version on standard output. False when the command line asks for neither.
bool answer_help_or_version(const command_line& cl, const char* program_name);
void print_usage(const char* program_name);
