// What the status bar says about the selection of a view.
#include "zuradev/ui/text/buffer/text_buffer.h"
#include "zuradev/ui/text/view/text_buffer_view.h"

namespace
{

using std::to_wstring;

std::wstring describeMatches(const SelectionSet& matches, const SelectionSet& selection)
{
    if (matches.size() == 1)
        return L"1 match";
    const std::wstring count = to_wstring(matches.size()) + L" matches";
    if (selection.size() != 1)
        return count;
    auto match = std::lower_bound(matches.begin(), matches.end(), selection.front());
    if (match == matches.end() || *match != selection.front())
        return count;
    return to_wstring(match - matches.begin() + 1) + L" of " + count;
}

std::wstring describeRegion(const TextBuffer& buffer, SelectionRegion region)
{
    const std::wstring characters =
        to_wstring(region.size()) + (region.size() == 1 ? L" character selected" : L" characters selected");
    const uint32_t lines = buffer.countNewlines(region) + 1;
    return lines == 1 ? characters : to_wstring(lines) + L" lines, " + characters;
}

// The column in which a stretch ends that begins a line, with its tabs expanded.
int64_t visualColumn(const TokenStorage& storage, SelectionRegion stretch, int tabSize)
{
    int64_t column = 0;
    auto token = storage.find(stretch.a).token();
    for (int64_t left = stretch.size(); left > 0; left -= token->length(), ++token)
    {
        const int64_t count = std::min<int64_t>(left, token->length());
        // Tabs stand in tokens of their own.
        column += token->text().front() == '\t' ? count * tabSize - column % tabSize : count;
    }
    return column;
}

std::wstring describeCaret(const TextBuffer& buffer, int64_t caret)
{
    const TokenStorage& storage = buffer.storage();
    const uint32_t row = storage.countNewlinesUntil(caret);
    const SelectionRegion before(storage.extractTextPoint(int(row), 0), storage.clamped(caret));
    return L"Line " + to_wstring(row + 1) + L", Column " +
           to_wstring(visualColumn(storage, before, buffer.options.tabSize) + 1);
}

std::wstring describeSelection(const TextBuffer& buffer, const SelectionSet& selection)
{
    if (selection.size() != 1)
        return to_wstring(selection.size()) + L" selection regions";
    const SelectionRegion region = selection.front();
    return region.empty() ? describeCaret(buffer, region.a) : describeRegion(buffer, region);
}

} // namespace

std::wstring TextBufferView::selectionDescription() const
{
    const AuxSelection* found = selection_->findAuxSelection("find");
    std::wstring text =
        found ? describeMatches(found->regions, selectionSet()) : describeSelection(*buffer_, selectionSet());
    if (const TrackedRegionStack& fields = selection_->trackedRegionStack(); fields.size() >= 2)
        text += L" - Field " + to_wstring(fields.currentIndex() + 1) + L" of " + to_wstring(fields.size());
    return text;
}
