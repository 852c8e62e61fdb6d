// The form of every cache file: a 32-bit tag that says what it holds, the 32-bit size of the body, the body by zlib.
#pragma once

#include "base/substring.h"

#include <cstdint>
#include <optional>

// Nothing when the body is too large for the format.
std::optional<std::string> pack_container(uint32_t tag, const_substring body);

// Nothing when the tag is another one, or the bytes are damaged.
std::optional<std::string> unpack_container(uint32_t tag, const_substring bytes);
