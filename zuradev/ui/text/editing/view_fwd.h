// What the headers of the editing operations need to name a view, its selection and text.
//
// The operations are free functions for the main thread. Those that change text do nothing in a document that is
// read-only or still being read, and work from the last selection to the first, so that the others keep their offsets.
#pragma once

#include "base/ref_counted.h"
#include "zuradev/core/usubstring.h"
#include "zuradev/ui/text/selection/selection_set.h"

class TextBuffer;
class TextBufferView;

// The distance to give TextBuffer::extractBrackets when the partner may lie anywhere.
constexpr int anyBracketDistance = 1 << 30;
