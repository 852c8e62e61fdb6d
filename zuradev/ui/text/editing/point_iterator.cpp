#include "zuradev/ui/text/editing/point_iterator.h"

#include "zuradev/ui/text/buffer/text_buffer.h"
#include "zuradev/ui/text/view/text_buffer_view.h"

point_iterator::point_iterator(const SP<TextBufferView>& view, int64_t start, bool forward)
    : pos(view->buffer()->storage().clamped(start)), limit(forward ? view->buffer()->size() : 0), forward(forward)
{
    const SelectionSet& folds = view->foldedRegions();
    fold = std::partition_point(folds.begin(), folds.end(),
                                [&](SelectionRegion r) { return forward ? r.end() <= pos : r.begin() < pos; });
    foldEnd = forward ? folds.end() : folds.begin();
}

int64_t point_iterator::operator++()
{
    pos += forward ? 1 : -1;
    if (fold == foldEnd)
        return pos;
    if (forward && pos > fold->begin())
        pos = (fold++)->end();
    else if (!forward && pos < fold[-1].end())
        pos = (--fold)->begin();
    return pos;
}

int64_t prev_point(const SP<TextBufferView>& view, int64_t pos)
{
    return ++point_iterator(view, pos, false);
}

int64_t next_point(const SP<TextBufferView>& view, int64_t pos)
{
    return ++point_iterator(view, pos, true);
}

int64_t step_point(const SP<TextBufferView>& view, int64_t pos, bool forward)
{
    return view->buffer()->storage().clamped(++point_iterator(view, pos, forward));
}
