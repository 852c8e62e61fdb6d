#pragma once

#include "zuradev/ui/text/scope/name_stack.h"
#include "zuradev/ui/text/selection/selection_region.h"

class TokenStorage;

// The scope in which somebody with the caret there types: that of the next character. The end of the text counts as if
// one more line feed stood there, so that a last line is like any other.
NameStack typingScope(TokenStorage& text, int64_t caret);

// The scope of a word of which so much has been typed. When that is nothing, it is what a first letter would get there:
// the word is no part of a tag or a string that begins behind it.
NameStack wordScope(TokenStorage& text, SelectionRegion typed);
