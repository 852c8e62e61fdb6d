#include "zuradev/ui/text/editing/indentation.h"

#include "zuradev/ui/text/buffer/text_buffer.h"
#include "zuradev/ui/text/editing/hard_lines.h"
#include "zuradev/ui/text/view/text_buffer_view.h"

namespace
{

// Where the indentation of the first line with text from this line on ends, or else the end of the document.
int64_t skipBlankLines(const TokenStorage& text, int64_t lineStart)
{
    const auto isText = [](wchar_t c) { return !isTabOrSpace(c) && c != '\n'; };
    return std::find_if(text.iteratorAt(lineStart), text.end(), isText).position();
}

} // namespace

zevur::usubstring extractLeadingWhiteSpace(zevur::usubstring text)
{
    return { text.begin(), std::ranges::find_if_not(text, isTabOrSpace) };
}

std::wstring getIndentation(const SP<TextBufferView>& view, int64_t pos)
{
    return whiteSpaceAt(view, beginningOfHardLine(view, pos));
}

std::wstring whiteSpaceAt(const SP<TextBufferView>& view, int64_t pos)
{
    const TokenStorage& text = view->buffer()->storage();
    const auto begin = text.iteratorAt(text.clamped(pos));
    auto end = begin;
    while (end.position() < text.size() && isTabOrSpace(*end))
        ++end;
    return text.substr({ begin.position(), end.position() });
}

SelectionRegion whiteSpaceAround(const SP<TextBufferView>& view, int64_t pos)
{
    while (isTabOrSpace(view->buffer()->character(pos - 1)))
        --pos;
    return { pos, pos + int64_t(whiteSpaceAt(view, pos).size()) };
}

int64_t visualWidth(zevur::usubstring text, int tabSize)
{
    int64_t width = 0;
    for (const wchar_t c : text)
        width += c == '\t' ? tabSize - width % tabSize : 1;
    return width;
}

void removeOneIndentLevel(std::wstring& indentation, int tabSize)
{
    if (indentation.ends_with('\t'))
        return indentation.pop_back();
    for (int i = 0; i < tabSize && indentation.ends_with(' '); ++i)
        indentation.pop_back();
}

std::wstring translatedIndentation(const SP<TextBufferView>& view, zevur::usubstring indentation)
{
    const BufferOptions& options = view->buffer()->options;
    if (!options.translateTabsToSpaces)
        return indentation.str();
    const int64_t withoutStops =
        std::ssize(indentation) + std::ranges::count(indentation, '\t') * (options.tabSize - 1);
    return std::wstring(size_t(options.useTabStops ? visualWidth(indentation, options.tabSize) : withoutStops), ' ');
}

unsigned indentationLevel(const SP<TextBufferView>& view, int64_t pos)
{
    return indentationLevelAtLineStart(view, beginningOfHardLine(view, pos));
}

unsigned indentationLevelAtLineStart(const SP<TextBufferView>& view, int64_t lineStart)
{
    const TextBuffer& buffer = *view->buffer();
    if (lineStart < 1 || lineStart >= buffer.size())
        return 0;
    const int tabSize = buffer.options.tabSize;
    const int64_t width = visualWidth(getIndentation(view, skipBlankLines(buffer.storage(), lineStart)), tabSize);
    return unsigned((width + tabSize - 1) / tabSize);
}

SelectionRegion expandToIndentation(const SP<TextBufferView>& view, int64_t pos)
{
    const TokenStorage& text = view->buffer()->storage();
    int64_t start = beginningOfHardLine(view, pos);
    int64_t end = start;
    const unsigned level = indentationLevelAtLineStart(view, start);
    if (level == 0)
        return { start, end };

    // A blank line has the level of what follows it, which spares both loops a search from each of them.
    for (int64_t above; (above = beginningOfHardLine(view, start - 1)) > 0; start = above)
    {
        const bool blank = above + std::ssize(whiteSpaceAt(view, above)) == start - 1;
        if (!blank && indentationLevelAtLineStart(view, above) < level)
            break;
    }
    while (indentationLevelAtLineStart(view, end) >= level)
        end = endOfHardLineIncludingNewline(view, skipBlankLines(text, end));
    return { start, end };
}
