#pragma once

#include <cstdint>

// The command with which a key edits text when no binding has taken it, as it would in any program. Null for none.
const char* editing_command(uint32_t key, uint32_t modifiers);
