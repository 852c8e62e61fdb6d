#include "zuradev/ui/text/editing/automatic_white_space.h"

#include "zuradev/ui/text/buffer/text_buffer.h"
#include "zuradev/ui/text/editing/desired_indentation.h"
#include "zuradev/ui/text/editing/hard_lines.h"
#include "zuradev/ui/text/editing/indentation.h"
#include "zuradev/ui/text/editing/region_edits.h"
#include "zuradev/ui/text/scope/auto_indent.h"
#include "zuradev/ui/text/view/text_buffer_view.h"

// A record covers the indentation of a line, and has its length as xpos. That is negative when the line is no longer to
// be indented anew, but only to be trimmed.

namespace
{

constexpr char recordsName[] = "autows";

SelectionSet& records(const SP<TextBufferView>& view)
{
    return view->selection()->auxSelection(recordsName).regions;
}

// None where nothing can be changed. It does not make the set, which undo would take for a change.
std::vector<SelectionRegion> recordsToVisit(const SP<TextBufferView>& view)
{
    const AuxSelection* found = view->selection()->findAuxSelection(recordsName);
    return found && !view->buffer()->isReadOnly() ? lastToFirst(found->regions) : std::vector<SelectionRegion>();
}

SelectionSet::const_iterator firstReaching(const SelectionSet& regions, int64_t pos)
{
    return std::partition_point(regions.begin(), regions.end(), [&](SelectionRegion r) { return r.end() < pos; });
}

// Removes the records that touch the range.
void forget(const SP<TextBufferView>& view, SelectionRegion range)
{
    SelectionSet& all = records(view);
    for (auto record = firstReaching(all, range.a); record != all.end() && record->begin() <= range.b;)
        record = all.erase(record);
}

void remember(const SP<TextBufferView>& view, SelectionRegion record)
{
    forget(view, record);
    records(view).add(record);
}

bool followsTyping(SelectionRegion record, int64_t lineStart, size_t indentation)
{
    return record.a == lineStart && record.xpos == double(indentation);
}

bool selectionEndsIn(const SelectionSet& selection, SelectionRegion line)
{
    const auto region = firstReaching(selection, line.a);
    return region != selection.end() && (line.contains(region->a) || line.contains(region->b));
}

int64_t breakLine(const SP<TextBufferView>& view, int64_t pos)
{
    TextBuffer& buffer = *view->buffer();
    const SelectionRegion line = expandPointToHardLine(view, pos);
    const std::wstring indentation = whiteSpaceAt(view, line.a);
    const size_t column = size_t(pos - line.a);

    std::wstring text = L"\n" + indentation.substr(0, column);
    if (pos == line.b && buffer.indentRules().increaseIndent(buffer.substr(line), buffer.syntaxNameStack(pos)))
        text += '\t';

    // After an indentation that the user has chosen, and no text, the rules keep out of it.
    const auto record = firstReaching(records(view), line.a);
    const bool wasAutomatic = record != records(view).end() && followsTyping(*record, line.a, indentation.size());
    const bool followsRules = column > indentation.size() || wasAutomatic;

    const int64_t count = buffer.insertCharacters(pos, text);
    const SelectionRegion inserted(pos + 1, pos + count);
    if (followsRules)
        markAutomaticWhiteSpace(view, inserted);
    else if (!inserted.empty())
        remember(view, { inserted.a, inserted.b, -double(inserted.size()) });
    return count;
}

} // namespace

int64_t insertCharacterWithAutoIndent(const SP<TextBufferView>& view, int64_t pos, wchar_t c)
{
    TextBuffer& buffer = *view->buffer();
    if (buffer.isReadOnly())
        return 0;
    pos = buffer.storage().clamped(pos);
    return c == '\n' && buffer.options.autoIndent ? breakLine(view, pos) : buffer.insertCharacters(pos, { &c, &c + 1 });
}

void markAutomaticWhiteSpace(const SP<TextBufferView>& view, SelectionRegion indentation)
{
    remember(view, { indentation.a, indentation.b, double(indentation.size()) });
}

void trimAutomaticWhiteSpace(const SP<TextBufferView>& view)
{
    TextBuffer& buffer = *view->buffer();
    int64_t doneFrom = INT64_MAX; // joined lines may hold several records
    for (const SelectionRegion record : recordsToVisit(view))
    {
        if (record.a >= doneFrom)
            continue;
        const SelectionRegion line = expandPointToHardLine(view, record.a);
        const int64_t indentation = std::ssize(whiteSpaceAt(view, line.a));
        const double length = std::abs(record.xpos);
        const bool changedByUser = double(indentation) != length || double(record.size()) != length;

        if (!selectionEndsIn(view->selectionSet(), line))
        {
            forget(view, line);
            if (buffer.options.trimAutomaticWhiteSpace && indentation == line.size())
                buffer.eraseCharacters(line);
            doneFrom = line.a;
        }
        else if (changedByUser && indentation == 0)
            forget(view, record);
        else if (changedByUser)
            remember(view, { record.a, record.b, -length });
    }
}

void trimAfterMotion(const SP<TextBufferView>& view)
{
    if (view->buffer()->nextModifingCommand().count == 0)
        trimAutomaticWhiteSpace(view);
}

void updateIndentation(const SP<TextBufferView>& view)
{
    TextBuffer& buffer = *view->buffer();
    const int tabSize = buffer.options.tabSize;
    for (const SelectionRegion record : recordsToVisit(view))
    {
        const int64_t start = beginningOfHardLine(view, record.a);
        const std::wstring present = whiteSpaceAt(view, start);
        if (!followsTyping(record, start, present.size()) || record.size() != std::ssize(present))
            continue;
        const std::wstring desired = desiredIndentation(view, start);
        if (visualWidth(desired, tabSize) == visualWidth(present, tabSize))
            continue;

        forget(view, record);
        const int64_t count = typeOver(buffer, record, desired);
        if (endOfHardLine(view, start) > start)
            markAutomaticWhiteSpace(view, { start, start + count });
    }
}
