// What a session holds of a text that the next start may find nowhere else.
#pragma once

#include "base/string_buffer.h"
#include "ui/settings/value.h"

class TextBuffer;

bool has_text_of_its_own(const TextBuffer& buffer);

// The text itself, "contents" in the entry of its document. For a long one this takes a good part of a frame.
void append_contents(const TextBuffer& buffer, string_buffer* out);

// The other keys that tell something about the text, and belong to just this one: how it relates to its file.
value_map describe_text(const TextBuffer& buffer);
