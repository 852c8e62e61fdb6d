#include "zuradev/ui/text/editing/automatic_white_space.h"

#include "zuradev/ui/text/buffer/text_buffer.h"
#include "zuradev/ui/text/editing/desired_indentation.h"
#include "zuradev/ui/text/editing/hard_lines.h"
#include "zuradev/ui/text/editing/indentation.h"
#include "zuradev/ui/text/editing/region_edits.h"
#include "zuradev/ui/text/lexer/lex.h"
#include "zuradev/ui/text/scope/auto_indent.h"
#include "zuradev/ui/text/view/text_buffer_view.h"

namespace
{

constexpr char recordsName[] = "autows";

// The indentation of a line, as the editor has left it. The set of records keeps the rest in the xpos of its regions.
struct Record
{
    explicit Record(SelectionRegion place, bool followsTyping = true)
        : place(place), length(place.size()), followsTyping(followsTyping)
    {}

    static Record from(SelectionRegion kept)
    {
        Record record(kept, !std::signbit(kept.xpos));
        record.length = int64_t(std::abs(kept.xpos));
        return record;
    }
    SelectionRegion toKeep() const
    {
        return { place.a, place.b, std::copysign(double(length), followsTyping ? 1 : -1) };
    }

    SelectionRegion place; // follows the edits, and so tells what the user has changed
    int64_t length;
    bool followsTyping; // is to be indented anew, and not only to be trimmed
};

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

void remember(const SP<TextBufferView>& view, const Record& record)
{
    forget(view, record.place);
    records(view).add(record.toKeep());
}

// In its place, since a record of the same line that touches it must stay.
void stopFollowing(const SP<TextBufferView>& view, Record record)
{
    SelectionSet& all = records(view);
    const auto kept = std::find(firstReaching(all, record.place.a), all.end(), record.place);
    record.followsTyping = false;
    if (kept != all.end())
        all.unsafeAssign(size_t(kept - all.begin()), record.toKeep());
}

bool isToBeIndentedAnew(const Record& record, int64_t lineStart, size_t indentation)
{
    return record.followsTyping && record.place.a == lineStart && record.length == int64_t(indentation);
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

    // The rules read the whole line, which may be megabytes long. Then it is no code that they could judge.
    const bool hasRules = line.size() < int64_t(maxLexedLineLength);
    std::wstring text = L"\n" + indentation.substr(0, column);
    if (hasRules && pos == line.b &&
        buffer.indentRules().increaseIndent(buffer.substr(line), buffer.syntaxNameStack(pos)))
        text += '\t';

    // After an indentation that the user has chosen, and no text, the rules keep out of it.
    const auto record = firstReaching(records(view), line.a);
    const bool wasAutomatic =
        record != records(view).end() && isToBeIndentedAnew(Record::from(*record), line.a, indentation.size());
    const bool followsRules = hasRules && (column > indentation.size() || wasAutomatic);

    const int64_t count = buffer.insertCharacters(pos, text);
    const SelectionRegion inserted(pos + 1, pos + count);
    if (followsRules)
        markAutomaticWhiteSpace(view, inserted);
    else if (!inserted.empty())
        remember(view, Record(inserted, false));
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
    remember(view, Record(indentation));
}

void keepWhiteSpaceAt(const SP<TextBufferView>& view, int64_t pos)
{
    if (view->selection()->findAuxSelection(recordsName))
        forget(view, { pos, pos });
}

void trimAutomaticWhiteSpace(const SP<TextBufferView>& view)
{
    TextBuffer& buffer = *view->buffer();
    int64_t doneFrom = INT64_MAX; // joined lines may hold several records
    for (const SelectionRegion kept : recordsToVisit(view))
    {
        if (kept.a >= doneFrom)
            continue;
        const Record record = Record::from(kept);
        const SelectionRegion line = expandPointToHardLine(view, kept.a);
        const int64_t indentation = std::ssize(whiteSpaceAt(view, line.a));
        const bool changedByUser = indentation != record.length || kept.size() != record.length;

        if (!selectionEndsIn(view->selectionSet(), line))
        {
            forget(view, line);
            if (buffer.options.trimAutomaticWhiteSpace && indentation == line.size())
                buffer.eraseCharacters(line);
            doneFrom = line.a;
        }
        else if (changedByUser && indentation == 0)
            forget(view, kept);
        else if (changedByUser)
            stopFollowing(view, record);
    }
}

void trimAfterMotion(const SP<TextBufferView>& view)
{
    const TextBuffer& buffer = *view->buffer();
    if (buffer.isEdited() && buffer.nextModifingCommand().count == 0)
        trimAutomaticWhiteSpace(view);
}

void updateIndentation(const SP<TextBufferView>& view)
{
    TextBuffer& buffer = *view->buffer();
    const int tabSize = buffer.options.tabSize;
    for (const SelectionRegion kept : recordsToVisit(view))
    {
        const int64_t start = beginningOfHardLine(view, kept.a);
        const std::wstring present = whiteSpaceAt(view, start);
        if (!isToBeIndentedAnew(Record::from(kept), start, present.size()) || kept.size() != std::ssize(present))
            continue;
        const std::wstring desired = desiredIndentation(view, start);
        if (visualWidth(desired, tabSize) == visualWidth(present, tabSize))
            continue;

        forget(view, kept);
        const int64_t count = typeOver(buffer, kept, desired);
        if (endOfHardLine(view, start) > start)
            markAutomaticWhiteSpace(view, { start, start + count });
    }
}
