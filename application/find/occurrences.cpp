#include "application/find/occurrences.h"

#include "zuradev/core/notification_manager.h"
#include "zuradev/ui/text/buffer/text_buffer.h"
#include "zuradev/ui/text/editing/find_replace.h"
#include "zuradev/ui/text/editing/scoped_action.h"
#include "zuradev/ui/text/editing/show_in_view.h"
#include "zuradev/ui/text/editing/word_classes.h"
#include "zuradev/ui/text/view/text_buffer_view.h"

namespace
{

SelectionRegion or_its_word(const SP<TextBufferView>& view, SelectionRegion region)
{
    return region.empty() ? expandPointToWord(view, region.a) : region;
}

bool overlaps(const SelectionSet& regions, SelectionRegion place)
{
    const auto next = std::partition_point(regions.begin(), regions.end(),
                                           [&](SelectionRegion region) { return region.end() <= place.begin(); });
    return next != regions.end() && next->begin() < place.end();
}

std::optional<SelectionRegion> next_free_occurrence(const SP<TextBufferView>& view, SelectionRegion last)
{
    // It does not overlap the region that is selected already.
    if (last.size() > std::max(last.begin(), view->buffer()->size() - last.end()))
        return std::nullopt;
    const std::wstring text = view->buffer()->substr(last);
    const unsigned flags = flags_for_occurrences(view, view->selectionSet()) | FIND_WRAP;
    int rounds = 0;
    for (int64_t position = last.end();;)
    {
        const SelectionRegion match = findSelectionRegionFrom(view, {}, text, position, true, flags);
        rounds += match.a < position;
        if (match.a < 0 || rounds > 1 || (rounds == 1 && match.a >= last.end()))
            return std::nullopt;
        if (!overlaps(view->selectionSet(), match))
            return match;
        position = match.b;
    }
}

} // namespace

std::optional<SelectionRegion> text_under_caret(const SP<TextBufferView>& view)
{
    if (view->selectionSet().empty())
        return std::nullopt;
    const SelectionRegion region = or_its_word(view, view->selectionSet().back());
    if (region.size() > longest_text_to_find)
    {
        if (NotificationManager::alive())
            NotificationManager::instance()->statusMessage(L"The selected text is too long to search for");
        return std::nullopt;
    }
    if (trim(zevur::usubstring(view->buffer()->substr(region)), " \t\n").empty())
        return std::nullopt;
    return region;
}

bool expand_carets_to_words(const SP<TextBufferView>& view)
{
    if (std::ranges::none_of(view->selectionSet(), &SelectionRegion::empty))
        return false;
    SelectionSet grown;
    for (const SelectionRegion region : view->selectionSet())
        grown.add(or_its_word(view, region));
    const ScopedAction action("", view->buffer());
    view->mutableSelectionSet() = std::move(grown);
    return true;
}

unsigned flags_for_occurrences(const SP<TextBufferView>& view, const SelectionSet& selected)
{
    const auto is_word = [&](SelectionRegion region) { return isWholeWord(view, region); };
    return FIND_CASE_SENSITIVE | (std::ranges::all_of(selected, is_word) ? FIND_WHOLE_WORD : 0);
}

std::optional<SelectionRegion> add_next_occurrence(const SP<TextBufferView>& view, SelectionRegion last, bool skip)
{
    const std::optional<SelectionRegion> next = next_free_occurrence(view, last);
    if (!next)
        return std::nullopt;
    const ScopedAction action("", view->buffer());
    SelectionSet& selection = view->mutableSelectionSet();
    if (const auto dropped = std::find(selection.begin(), selection.end(), last); skip && dropped != selection.end())
        selection.erase(dropped);
    selection.add(*next);
    translateViewToShowRegion(view, *next, true);
    return next;
}
