#include "zuradev/ui/completion/completed_word.h"

#include "zuradev/ui/text/buffer/text_buffer.h"
#include "zuradev/ui/text/view/text_buffer_view.h"

namespace
{

bool is_separator(const TextBuffer& buffer, wchar_t c)
{
    return buffer.options.wordSeparators.find(c) != std::wstring::npos;
}

bool belongs_to_word(const TextBuffer& buffer, wchar_t c)
{
    return c == '-' || (c != 0 && c != ' ' && c != '\t' && c != '\n' && !is_separator(buffer, c));
}

template <class CharacterAt>
int64_t word_start(const TextBuffer& buffer, int64_t end, CharacterAt character_at)
{
    int64_t start = end;
    while (start > 0 && belongs_to_word(buffer, character_at(start - 1)))
        --start;
    while (start < end && character_at(start) == '-')
        ++start;
    return start;
}

} // namespace

bool is_word_char(const SP<TextBufferView>& view, int64_t position)
{
    return belongs_to_word(*view->buffer(), view->buffer()->character(position));
}

SelectionRegion word_region_before(const SP<TextBufferView>& view, int64_t position)
{
    const TextBuffer& buffer = *view->buffer();
    return { word_start(buffer, position, [&](int64_t at) { return buffer.character(at); }), position };
}

std::wstring word_before(const SP<TextBufferView>& view, int64_t position)
{
    return view->buffer()->substr(word_region_before(view, position));
}

std::wstring word_around(const SP<TextBufferView>& view, int64_t position)
{
    SelectionRegion word = word_region_before(view, position);
    while (is_word_char(view, word.b))
        ++word.b;
    return view->buffer()->substr(word);
}

zevur::usubstring strip_trailing_word(const SP<TextBufferView>& view, zevur::usubstring text)
{
    return text.substr(0, word_start(*view->buffer(), std::ssize(text), [&](int64_t at) { return text[at]; }));
}

zevur::usubstring strip_leading_separators(const SP<TextBufferView>& view, zevur::usubstring text)
{
    while (!text.empty() && (text.front() == '-' || is_separator(*view->buffer(), text.front())))
        text = text.substr(1);
    return text;
}
