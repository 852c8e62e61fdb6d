#include "zuradev/ui/text/editing/word_classes.h"

#include "zuradev/core/wide_c_string.h"
#include "zuradev/ui/text/buffer/text_buffer.h"
#include "zuradev/ui/text/editing/point_iterator.h"
#include "zuradev/ui/text/view/text_buffer_view.h"

namespace
{

struct Character
{
    Character(wchar_t c, zevur::usubstring separators)
        : c(c), space(c == ' ' || c == '\t' || c == '\n'), separator(c == 0 || separators.find(c)),
          word(!space && !separator), upper(u_isupper(c)), asciiLower(c >= 'a' && c <= 'z')
    {}

    wchar_t c; // 0 outside the text
    bool space, separator, word, upper, asciiLower;
};

// These look from one character across the position to the other, so each serves for starts and for ends.
bool isWordEdge(const Character& inside, const Character& outside)
{
    return inside.word && !outside.word;
}

bool isPunctuationEdge(const Character& inside, const Character& outside)
{
    return inside.separator && (!outside.separator || (outside.space && !inside.space));
}

bool isUnderscoreEdge(const Character& inside, const Character& outside)
{
    return outside.c == '_' && inside.word && inside.c != '_';
}

// As in camel|Case, XML|Parser and UTF|8.
bool isCaseChange(const Character& farBefore, const Character& before, const Character& after,
                  const Character& farAfter)
{
    const bool followsAcronym = farBefore.upper && before.upper;
    if (after.upper)
        return !before.upper || (followsAcronym && farAfter.asciiLower);
    return followsAcronym && after.word && !after.asciiLower;
}

} // namespace

unsigned classifyPoint(const SP<TextBufferView>& view, int64_t pos)
{
    return classifyPointWithSeparators(view, view->buffer()->options.wordSeparators, pos);
}

unsigned classifyPointWithSeparators(const SP<TextBufferView>& view, zevur::usubstring separators, int64_t pos)
{
    const TextBuffer& buffer = *view->buffer();
    pos = buffer.storage().clamped(pos);
    const auto at = [&](int offset) { return Character(buffer.character(pos + offset), separators); };
    const Character before = at(-1), after = at(0);
    const bool caseChange = isCaseChange(at(-2), before, after, at(1));

    const std::pair<unsigned, bool> classes[] = {
        { CLASS_WORD_START, isWordEdge(after, before) },
        { CLASS_WORD_END, isWordEdge(before, after) },
        { CLASS_PUNCTUATION_START, isPunctuationEdge(after, before) },
        { CLASS_PUNCTUATION_END, isPunctuationEdge(before, after) },
        { CLASS_SUB_WORD_START, caseChange || isUnderscoreEdge(after, before) },
        { CLASS_SUB_WORD_END, caseChange || isUnderscoreEdge(before, after) },
        { CLASS_LINE_START, before.c == '\n' },
        { CLASS_LINE_END, after.c == '\n' },
        { CLASS_EMPTY_LINE, before.c == '\n' && after.c == '\n' },
        { CLASS_INSIDE_WORD, before.word && after.word },
    };
    unsigned bits = 0;
    for (const auto& [bit, holds] : classes)
        bits |= holds ? bit : 0;
    return bits;
}

int64_t advanceToNextWord(const SP<TextBufferView>& view, int64_t pos, bool forward, unsigned mask)
{
    return advanceToNextWordWithSeparators(view, pos, forward, mask, view->buffer()->options.wordSeparators);
}

int64_t advanceToNextWordWithSeparators(const SP<TextBufferView>& view, int64_t pos, bool forward, unsigned mask,
                                        zevur::usubstring separators)
{
    point_iterator walk(view, pos, forward);
    while (forward ? walk.pos < walk.limit : walk.pos > walk.limit)
        if (classifyPointWithSeparators(view, separators, ++walk) & mask)
            break;
    return view->buffer()->storage().clamped(walk.pos);
}

SelectionRegion expandPointToWord(const SP<TextBufferView>& view, int64_t pos)
{
    pos = view->buffer()->storage().clamped(pos);
    const unsigned classes = classifyPoint(view, pos);
    if (classes & CLASS_EMPTY_LINE)
        return { pos, pos };
    if (classes & CLASS_WORD_START)
        return { pos, advanceToNextWord(view, pos, true, CLASS_WORD_END | CLASS_LINE_END) };
    if (classes & CLASS_WORD_END)
        return { advanceToNextWord(view, pos, false, CLASS_WORD_START | CLASS_LINE_START), pos };

    const unsigned mask = CLASS_WORD_BOUNDARY | CLASS_PUNCTUATION_BOUNDARY | CLASS_LINE_BOUNDARY;
    return { advanceToNextWord(view, pos, false, mask), advanceToNextWord(view, pos, true, mask) };
}

SelectionRegion expandPointToWordStrict(const SP<TextBufferView>& view, int64_t pos)
{
    if (!(classifyPoint(view, pos) & CLASS_INSIDE_WORD))
        return { pos, pos };
    const unsigned mask = CLASS_WORD_BOUNDARY | CLASS_LINE_BOUNDARY;
    return { advanceToNextWord(view, pos, false, mask), advanceToNextWord(view, pos, true, mask) };
}

SelectionRegion expandRegionToWord(const SP<TextBufferView>& view, SelectionRegion region)
{
    return expandPointToWord(view, region.a).cover(expandPointToWord(view, region.b));
}
