#pragma once

#include <cstdint>
#include <vector>

// The offsets at which a text goes on in another lexer state than the one in which the text before them ends. One
// behind the first character of a line stands for the whole line, which was edited and is still to be lexed.
//
// They lie on both sides of a gap at the last edit, so that a run of edits through a document takes linear time even
// when each of them leaves one.
class LexerDiscontinuities
{
public:
    bool empty() const { return before.empty() && after.empty(); }
    int64_t first() const { return before.empty() ? after.back() + afterShift : before.front(); }
    // In ascending order.
    std::vector<int64_t> all() const;

    void add(int64_t offset);
    void clear() { *this = {}; }

    // Follow an edit. One at its beginning stays; those inside an erased stretch and at its end are dropped.
    void updateForTextErased(int64_t begin, int64_t end);
    void updateForTextInserted(int64_t position, int64_t length);

private:
    void moveGapAfter(int64_t offset);

    std::vector<int64_t> before;
    std::vector<int64_t> after; // last first, and still to be moved by afterShift
    int64_t afterShift = 0;
};
