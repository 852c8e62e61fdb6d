#pragma once

#include "zuradev/ui/text/editing/view_fwd.h"

// Walks the positions of a text in one direction, and crosses a fold in one step. Folds must not change meanwhile.
class point_iterator
{
public:
    point_iterator(const SP<TextBufferView>& view, int64_t pos, bool forward);

    // Answers the new position, which may lie beyond the limit.
    int64_t operator++();

    int64_t pos;
    int64_t limit; // the end of the text that lies ahead

private:
    bool forward;
    SelectionSet::const_iterator fold; // the next one; going backwards, the one after that
    SelectionSet::const_iterator foldEnd;
};

// One step, which may leave the text by one.
int64_t prev_point(const SP<TextBufferView>& view, int64_t pos);
int64_t next_point(const SP<TextBufferView>& view, int64_t pos);
// One step that stays inside the text.
int64_t step_point(const SP<TextBufferView>& view, int64_t pos, bool forward);
