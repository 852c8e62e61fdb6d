// Standard input as a temporary file that the editor can open. Failures are told on standard error.
#pragma once

#include <string>

// Reads standard input to its end and answers the file's path; empty when it could not be written.
std::string write_stdin_file();

// Copies the file to standard output, unless that is a terminal, and deletes it. It is kept when the copy fails.
[[nodiscard]] bool deliver_stdin_file(const std::string& path);

// Tells the user where the text is, when it cannot be passed on.
void name_kept_stdin_file(const std::string& path);
