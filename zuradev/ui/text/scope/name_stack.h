// The scope names that apply to a piece of text, as one interned string.
#pragma once

#include "zuradev/ui/text/util/string_id_table.h"

#include <string>

// Scope names from the outermost to the innermost, each followed by one blank: "source.c string.quoted ".
// Null is the empty stack.
using NameStack = InternedString;

inline const_substring scopeText(NameStack stack)
{
    return stack ? stack->text() : const_substring();
}

// A name as a grammar gives it, without a blank after it. Null or empty is no name.
using NameElement = InternedString;

// Both intern the joined text in the table. The scratch string spares repeated calls an allocation.
NameStack pushNameStack(StringIdTable& table, NameStack outer, NameStack inner, std::string& scratch);
NameStack pushNameElement(StringIdTable& table, NameStack stack, NameElement element, std::string& scratch);
