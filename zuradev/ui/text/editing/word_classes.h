// Where words, runs of punctuation, parts of words and lines begin and end.
#pragma once

#include "zuradev/ui/text/editing/view_fwd.h"

#include <memory>

constexpr unsigned CLASS_WORD_START = 1;
constexpr unsigned CLASS_WORD_END = 2;
constexpr unsigned CLASS_PUNCTUATION_START = 4;
constexpr unsigned CLASS_PUNCTUATION_END = 8;
constexpr unsigned CLASS_SUB_WORD_START = 16; // at a change of case, or after "_"
constexpr unsigned CLASS_SUB_WORD_END = 32;
constexpr unsigned CLASS_LINE_START = 64; // after a line feed, so not at the start of the text
constexpr unsigned CLASS_LINE_END = 128;
constexpr unsigned CLASS_EMPTY_LINE = 256;
constexpr unsigned CLASS_INSIDE_WORD = 512;

constexpr unsigned CLASS_WORD_BOUNDARY = CLASS_WORD_START | CLASS_WORD_END;
constexpr unsigned CLASS_PUNCTUATION_BOUNDARY = CLASS_PUNCTUATION_START | CLASS_PUNCTUATION_END;
constexpr unsigned CLASS_LINE_BOUNDARY = CLASS_LINE_START | CLASS_LINE_END;

// All classes of a position. Punctuation is what the document's "word_separators" list, or these separators.
unsigned classifyPoint(const SP<TextBufferView>& view, int64_t pos);
unsigned classifyPointWithSeparators(const SP<TextBufferView>& view, zevur::usubstring separators, int64_t pos);

// The next position outside the folds that has a class of the mask, or else the end of the text.
int64_t advanceToNextWord(const SP<TextBufferView>& view, int64_t pos, bool forward, unsigned mask);
int64_t advanceToNextWordWithSeparators(const SP<TextBufferView>& view, int64_t pos, bool forward, unsigned mask,
                                        zevur::usubstring separators);

// The same for many positions, one after the other, of a text that does not change meanwhile. It walks through each
// stretch of the text only once.
class WordStops
{
public:
    WordStops(const SP<TextBufferView>& view, bool forward, unsigned mask, zevur::usubstring separators);
    ~WordStops();

    int64_t from(int64_t pos);

private:
    class Classifier;

    const SP<TextBufferView>& view;
    const bool forward;
    const unsigned mask;
    const std::unique_ptr<Classifier> classes;
    // A walk that comes to where the last one began ends at the same place.
    std::pair<int64_t, int64_t> last{ -1, -1 };
};

// The word that touches the position, or else the run of punctuation or blanks; nothing on an empty line.
SelectionRegion expandPointToWord(const SP<TextBufferView>& view, int64_t pos);
// Empty unless the position lies between two characters of a word.
SelectionRegion expandPointToWordStrict(const SP<TextBufferView>& view, int64_t pos);
SelectionRegion expandRegionToWord(const SP<TextBufferView>& view, SelectionRegion region);
bool isWholeWord(const SP<TextBufferView>& view, SelectionRegion region);
