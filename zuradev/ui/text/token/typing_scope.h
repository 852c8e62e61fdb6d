#pragma once

#include "zuradev/ui/text/scope/name_stack.h"

#include <cstdint>

class TokenStorage;

// The scope in which somebody with the caret there types: that of the next character. The end of the text counts as if
// one more line feed stood there, so that a last line is like any other.
NameStack typingScope(TokenStorage& text, int64_t caret);
