#pragma once

#include "zuradev/ui/text/buffer/buffer_source.h"
#include "zuradev/ui/text/encoding/file_format.h"

#include <optional>

class TokenStorage;

// Saves the text to the source, and answers why that failed, if it did: nothing when somebody else has just written to
// the source. What a code page cannot hold is saved as UTF-8, which is then the encoding of the format too, and the
// user is told.
[[nodiscard]] std::optional<std::string> writeText(const TokenStorage& text, FileFormat& format, BufferSource& source);
