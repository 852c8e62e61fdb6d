#include "zuradev/ui/text/editing/word_classes.h"

#include "zuradev/core/wide_c_string.h"
#include "zuradev/ui/text/buffer/text_buffer.h"
#include "zuradev/ui/text/editing/point_iterator.h"
#include "zuradev/ui/text/view/text_buffer_view.h"

namespace
{

struct Character
{
    Character() = default;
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

// Of the place between the second character and the third.
unsigned classesOf(const std::array<Character, 4>& around)
{
    const auto& [farBefore, before, after, farAfter] = around;
    const bool caseChange = isCaseChange(farBefore, before, after, farAfter);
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

} // namespace

// Walks through a text, and looks at each character only once.
class WordStops::Classifier
{
public:
    Classifier(const TokenStorage& text, zevur::usubstring separators) : text(text), separators(separators) {}

    unsigned at(int64_t pos)
    {
        if (pos == last + 1)
            around = { around[1], around[2], around[3], characterAt(pos + 1) };
        else if (pos == last - 1)
            around = { characterAt(pos - 2), around[0], around[1], around[2] };
        else
            around = { characterAt(pos - 2), characterAt(pos - 1), characterAt(pos), characterAt(pos + 1) };
        last = pos;
        return classesOf(around);
    }

private:
    Character characterAt(int64_t pos) const { return Character(text.character(pos), separators); }

    const TokenStorage& text;
    const zevur::usubstring separators;
    std::array<Character, 4> around;
    int64_t last = INT64_MIN / 2;
};

WordStops::WordStops(const SP<TextBufferView>& view, bool forward, unsigned mask, zevur::usubstring separators)
    : view(view), forward(forward), mask(mask),
      classes(std::make_unique<Classifier>(view->buffer()->storage(), separators))
{}

WordStops::~WordStops() = default;

int64_t WordStops::from(int64_t start)
{
    const auto [known, stop] = last;
    last.first = start;
    if (forward ? known <= start && start < stop : stop < start && start <= known)
        return stop;

    point_iterator walk(view, start, forward);
    while (forward ? walk.pos < walk.limit : walk.pos > walk.limit)
    {
        if (classes->at(++walk) & mask)
            break;
        if (walk.pos == known)
            return stop;
    }
    return last.second = view->buffer()->storage().clamped(walk.pos);
}

unsigned classifyPoint(const SP<TextBufferView>& view, int64_t pos)
{
    return classifyPointWithSeparators(view, view->buffer()->options.wordSeparators, pos);
}

unsigned classifyPointWithSeparators(const SP<TextBufferView>& view, zevur::usubstring separators, int64_t pos)
{
    const TokenStorage& text = view->buffer()->storage();
    pos = text.clamped(pos);
    const auto at = [&](int offset) { return Character(text.character(pos + offset), separators); };
    return classesOf({ at(-2), at(-1), at(0), at(1) });
}

int64_t advanceToNextWord(const SP<TextBufferView>& view, int64_t pos, bool forward, unsigned mask)
{
    return advanceToNextWordWithSeparators(view, pos, forward, mask, view->buffer()->options.wordSeparators);
}

int64_t advanceToNextWordWithSeparators(const SP<TextBufferView>& view, int64_t pos, bool forward, unsigned mask,
                                        zevur::usubstring separators)
{
    return WordStops(view, forward, mask, separators).from(pos);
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

    // A step always moves, and would take the line feed at either end of a line.
    const unsigned mask = CLASS_WORD_BOUNDARY | CLASS_PUNCTUATION_BOUNDARY | CLASS_LINE_BOUNDARY;
    return { classes & CLASS_LINE_START ? pos : advanceToNextWord(view, pos, false, mask),
             classes & CLASS_LINE_END ? pos : advanceToNextWord(view, pos, true, mask) };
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
    const SelectionRegion word = expandPointToWord(view, region.a);
    return region.empty() ? word : word.cover(expandPointToWord(view, region.b));
}

bool isWholeWord(const SP<TextBufferView>& view, SelectionRegion region)
{
    // Both edges first, since the word that begins there may be as long as the text.
    constexpr unsigned end = CLASS_WORD_END | CLASS_LINE_END;
    return !region.empty() && (classifyPoint(view, region.begin()) & CLASS_WORD_START) &&
           (classifyPoint(view, region.end()) & end) &&
           advanceToNextWord(view, region.begin(), true, end) == region.end();
}
