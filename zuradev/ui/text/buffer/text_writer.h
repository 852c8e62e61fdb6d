#pragma once

#include "zuradev/ui/text/buffer/buffer_source.h"

#include <optional>

// Saves the text to the source, and answers why that failed, if it did. Undefined stands for the text's own encoding,
// its default one, or UTF-8. What a code page cannot hold is saved as UTF-8, and the user is told. The encoding that
// was used becomes the text's own.
[[nodiscard]] std::optional<std::string> writeText(TokenStorage& text, BufferSource& source, FileEncoding encoding);
