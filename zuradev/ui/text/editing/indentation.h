// How deeply lines are indented as they stand.
#pragma once

#include "zuradev/ui/text/editing/view_fwd.h"

constexpr bool isTabOrSpace(wchar_t c)
{
    return c == '\t' || c == ' ';
}

// The tabs and spaces with which a text begins, with which the position's line begins, and which follow the position.
zevur::usubstring extractLeadingWhiteSpace(zevur::usubstring text);
std::wstring getIndentation(const SP<TextBufferView>& view, int64_t pos);
std::wstring whiteSpaceAt(const SP<TextBufferView>& view, int64_t pos);
// The tabs and spaces on both sides of the position.
SelectionRegion whiteSpaceAround(const SP<TextBufferView>& view, int64_t pos);

// The width in columns, where a tab reaches to the next tab stop.
int64_t visualWidth(zevur::usubstring text, int tabSize);
void removeOneIndentLevel(std::wstring& indentation, int tabSize);
// The indentation as the document would keep it at the start of a line: in spaces, if it translates tabs.
std::wstring translatedIndentation(const SP<TextBufferView>& view, zevur::usubstring indentation);

// The level counts tab widths, rounded up. A blank line has that of the next one with text, and the first line has 0.
unsigned indentationLevel(const SP<TextBufferView>& view, int64_t pos);
unsigned indentationLevelAtLineStart(const SP<TextBufferView>& view, int64_t lineStart);

// The whole lines around the position that are at least as deep as its own; empty at level 0.
SelectionRegion expandToIndentation(const SP<TextBufferView>& view, int64_t pos);
