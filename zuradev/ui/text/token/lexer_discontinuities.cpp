#include "zuradev/ui/text/token/lexer_discontinuities.h"

std::vector<int64_t> LexerDiscontinuities::all() const
{
    std::vector<int64_t> offsets = before;
    for (auto offset = after.rbegin(); offset != after.rend(); ++offset)
        offsets.push_back(*offset + afterShift);
    return offsets;
}

void LexerDiscontinuities::add(int64_t offset)
{
    moveGapAfter(offset);
    if (before.empty() || before.back() != offset)
        before.push_back(offset);
}

void LexerDiscontinuities::updateForTextErased(int64_t begin, int64_t end)
{
    moveGapAfter(end);
    while (!before.empty() && before.back() > begin)
        before.pop_back();
    afterShift -= end - begin;
}

void LexerDiscontinuities::updateForTextInserted(int64_t position, int64_t length)
{
    moveGapAfter(position);
    afterShift += length;
}

void LexerDiscontinuities::moveGapAfter(int64_t offset)
{
    for (; !before.empty() && before.back() > offset; before.pop_back())
        after.push_back(before.back() - afterShift);
    for (; !after.empty() && after.back() + afterShift <= offset; after.pop_back())
        before.push_back(after.back() + afterShift);
}
