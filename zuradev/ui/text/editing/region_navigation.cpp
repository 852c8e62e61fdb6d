#include "zuradev/ui/text/editing/region_navigation.h"

#include "zuradev/ui/text/buffer/text_buffer.h"
#include "zuradev/ui/text/editing/automatic_white_space.h"
#include "zuradev/ui/text/editing/scoped_action.h"
#include "zuradev/ui/text/editing/show_in_view.h"
#include "zuradev/ui/text/view/text_buffer_view.h"

namespace
{

int64_t lastAnchor(const SP<TextBufferView>& view)
{
    return view->selectionSet().empty() ? 0 : view->selectionSet().back().a;
}

// A word that a lone caret only touches has not been visited yet.
void selectMisspelling(const SP<TextBufferView>& view, const char* command,
                       std::optional<SelectionRegion> (TokenStorage::*find)(int64_t) const, int stepBack)
{
    const ScopedAction action(command, view->buffer(), true);
    const bool hasCaret = view->selectionSet().empty() || view->selectionSet().back().empty();
    if (const auto word = (view->buffer()->storage().*find)(lastAnchor(view) - (hasCaret ? stepBack : 0)))
        selectAndShowRegion(view, *word);
}

} // namespace

void selectAndShowRegion(const SP<TextBufferView>& view, SelectionRegion region)
{
    const TokenStorage& text = view->buffer()->storage();
    region = { text.clamped(region.a), text.clamped(region.b), region.xpos };
    view->mutableSelectionSet() = SelectionSet(region);
    trimAfterMotion(view);
    translateViewToShowRegion(view, view->selectionSet().front(), true);
}

void selectNextRegion(const SP<TextBufferView>& view, const SelectionSet& regions)
{
    if (regions.empty())
        return;
    const auto isPassed = [from = lastAnchor(view)](SelectionRegion r) { return r.begin() <= from; };
    const auto next = std::partition_point(regions.begin(), regions.end(), isPassed);
    selectAndShowRegion(view, next != regions.end() ? *next : regions.front());
}

void selectPrevRegion(const SP<TextBufferView>& view, const SelectionSet& regions)
{
    if (regions.empty())
        return;
    const auto liesBefore = [from = lastAnchor(view)](SelectionRegion r) { return r.end() < from; };
    const auto next = std::partition_point(regions.begin(), regions.end(), liesBefore);
    selectAndShowRegion(view, next != regions.begin() ? next[-1] : regions.back());
}

bool hasMisspellings(const SP<TextBufferView>& view)
{
    return view->buffer()->countMisspelledWords() > 0;
}

void nextMisspelledWord(const SP<TextBufferView>& view)
{
    selectMisspelling(view, "next_misspelling", &TokenStorage::nextMisspelledWord, 1);
}

void prevMisspelledWord(const SP<TextBufferView>& view)
{
    selectMisspelling(view, "prev_misspelling", &TokenStorage::prevMisspelledWord, -1);
}
