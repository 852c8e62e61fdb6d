#include "zuradev/ui/text/editing/bookmarks.h"

#include "zuradev/ui/text/buffer/text_buffer.h"
#include "zuradev/ui/text/editing/region_navigation.h"
#include "zuradev/ui/text/view/text_buffer_view.h"

namespace
{

// Asking does not make the set, which undo would take for a change.
const SelectionSet& existingBookmarks(const SP<TextBufferView>& view, const std::string& name)
{
    static const SelectionSet none;
    const AuxSelection* found = view->selection()->findAuxSelection(name);
    return found ? found->regions : none;
}

void toggle(SelectionSet& marks, SelectionRegion region)
{
    const size_t countBefore = marks.size();
    auto mark =
        std::partition_point(marks.begin(), marks.end(), [&](SelectionRegion r) { return r.end() < region.begin(); });
    while (mark != marks.end() && mark->begin() <= region.end())
        mark = region.intersectsOrAdjacentIfEmpty(*mark) ? marks.erase(mark) : mark + 1;
    if (marks.size() == countBefore)
        marks.add(region);
}

} // namespace

SelectionSet& getBookmarks(const SP<TextBufferView>& view, const std::string& name)
{
    return view->selection()->auxSelection(name).regions;
}

void toggleBookmark(const SP<TextBufferView>& view, const std::string& name)
{
    AuxSelection& marks = view->selection()->auxSelection(name);
    marks.scope = view->buffer()->intern(name);
    marks.icon = view->buffer()->intern("bookmark");
    marks.flags = AuxSelection::Persistent | AuxSelection::Hidden;
    for (const SelectionRegion region : view->selectionSet())
        toggle(marks.regions, region);
    view->selection()->notifyAuxDataModified();
}

void clearBookmarks(const SP<TextBufferView>& view, const std::string& name)
{
    if (existingBookmarks(view, name).empty())
        return;
    getBookmarks(view, name).clear();
    view->selection()->notifyAuxDataModified();
}

bool hasBookmark(const SP<TextBufferView>& view, const std::string& name, int index)
{
    return index >= 0 && size_t(index) < existingBookmarks(view, name).size();
}

std::string bookmarkDesc(const SP<TextBufferView>& view, const std::string& name, int index)
{
    if (!hasBookmark(view, name, index))
        return {};
    const int64_t start = existingBookmarks(view, name)[size_t(index)].begin();
    return "Line " + std::to_string(view->buffer()->storage().extractRowColumn(start).first + 1);
}

void gotoBookmark(const SP<TextBufferView>& view, const std::string& name, int index)
{
    if (hasBookmark(view, name, index))
        selectAndShowRegion(view, existingBookmarks(view, name)[size_t(index)]);
}

void nextBookmark(const SP<TextBufferView>& view, const std::string& name)
{
    selectNextRegion(view, existingBookmarks(view, name));
}

void prevBookmark(const SP<TextBufferView>& view, const std::string& name)
{
    selectPrevRegion(view, existingBookmarks(view, name));
}

void selectAllBookmarks(const SP<TextBufferView>& view, const std::string& name)
{
    if (existingBookmarks(view, name).empty())
        return;
    nextBookmark(view, name);
    SelectionSet marks = existingBookmarks(view, name);
    marks.clamp(0, view->buffer()->size());
    view->mutableSelectionSet() = std::move(marks);
}
