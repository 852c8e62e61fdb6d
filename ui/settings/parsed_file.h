#pragma once

#include "ui/settings/error.h"
#include "ui/settings/value.h"

#include <functional>
#include <optional>

class px_file_system;

// What the text of a file has come to: a value, or null and the error, whose operation is left to the caller.
struct parsed_file
{
    value contents;
    std::optional<error> failure;
};

parsed_file parse_file_text(const_substring text, const std::string& path);

// Reads and parses a file of at most 16 MiB in the background, and calls back on the main thread. A file that cannot be
// read fails like an empty one.
void async_parse_file(px_file_system* fs, const_substring path, std::function<void(parsed_file)> on_parsed);
