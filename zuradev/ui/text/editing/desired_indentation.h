// How deeply a line ought to be indented, by the rules of its language and the lines above.
#pragma once

#include "zuradev/ui/text/editing/view_fwd.h"

// The white space for the position's line. Levels that it adds are tabs, whatever the document's settings say.
std::wstring desiredIndentation(const SP<TextBufferView>& view, int64_t pos);

// The end and the text of the nearest line above that is neither blank nor ignored by the rules; else 0 and nothing.
int64_t prevNonIgnoredLine(const SP<TextBufferView>& view, int64_t lineStart, std::wstring& text);
