#include "zuradev/ui/text/editing/indent_lines.h"

#include "zuradev/ui/text/buffer/text_buffer.h"
#include "zuradev/ui/text/editing/automatic_white_space.h"
#include "zuradev/ui/text/editing/desired_indentation.h"
#include "zuradev/ui/text/editing/hard_lines.h"
#include "zuradev/ui/text/editing/indentation.h"
#include "zuradev/ui/text/editing/region_edits.h"
#include "zuradev/ui/text/editing/scoped_action.h"
#include "zuradev/ui/text/editing/selection_queries.h"
#include "zuradev/ui/text/editing/show_in_view.h"
#include "zuradev/ui/text/scope/auto_indent.h"
#include "zuradev/ui/text/view/text_buffer_view.h"

namespace
{

// Calls the function with the start of every selected line, from the last to the first. The line at whose start a
// selection ends is not selected.
template <class Function>
void editSelectedLines(const SP<TextBufferView>& view, Function edit)
{
    if (view->buffer()->isReadOnly())
        return;
    const ScopedAction action("", view->buffer());
    SelectionSet lines;
    SelectionRegion previous(-1, -1);
    for (const SelectionRegion region : view->selectionSet())
    {
        // Thousands of selections may lie in one line of megabytes.
        const SelectionRegion touched = expandToIntersectingLines(view, region);
        if (touched != std::exchange(previous, touched))
            splitIntoLines(view, touched, lines);
    }
    unfoldLines(view, lines);
    for (const SelectionRegion line : lastToFirst(lines))
        edit(line.a);
    translateViewToShowSelection(view, false);
}

// A caret's blank line always goes by the rules, and an empty line counts nowhere else. A line with text stays where
// its indentation may be what ends a block.
SelectionSet linesToReindent(const SP<TextBufferView>& view, const SelectionSet& selection)
{
    TextBuffer& buffer = *view->buffer();
    const auto goesByRules = [&](SelectionRegion line) {
        return buffer.indentRules().endsBlocks(buffer.syntaxNameStack(line.b));
    };
    const auto isBlank = [&](SelectionRegion line) { return std::ssize(whiteSpaceAt(view, line.a)) == line.size(); };

    SelectionSet caretLines, blocks;
    for (const SelectionRegion region : selection)
        (region.empty() ? caretLines : blocks).add(expandToHardLine(view, region));
    SelectionSet selectedLines;
    for (const SelectionRegion block : blocks)
        splitIntoLines(view, block, selectedLines);

    SelectionSet lines;
    for (const SelectionRegion line : caretLines)
        if (isBlank(line) || goesByRules(line))
            lines.add(line);
    for (const SelectionRegion line : selectedLines)
        if (!line.empty() && goesByRules(line))
            lines.add(line);
    return lines;
}

bool beginsInComment(const TextBuffer& buffer, int64_t lineStart)
{
    constexpr char comment[] = "comment.block";
    return lineStart > 0 && buffer.matchSelector(lineStart - 1, comment) && buffer.matchSelector(lineStart, comment);
}

} // namespace

void indent(const SP<TextBufferView>& view, zevur::usubstring text)
{
    editSelectedLines(view, [&](int64_t start) {
        if (view->buffer()->character(start) != '\n')
            typeOver(*view->buffer(), { start, start }, text);
    });
}

void unindent(const SP<TextBufferView>& view)
{
    TextBuffer& buffer = *view->buffer();
    editSelectedLines(view, [&](int64_t start) {
        int64_t end = start;
        while (end - start < buffer.options.tabSize && buffer.character(end) == ' ')
            ++end;
        buffer.eraseCharacters({ start, buffer.character(start) == '\t' ? start + 1 : end });
    });
}

void reindent(const SP<TextBufferView>& view, bool singleLine, bool forceIndent)
{
    TextBuffer& buffer = *view->buffer();
    if (buffer.isReadOnly())
        return;
    const ScopedAction action("", view->buffer());
    const bool wasInSight = isAnyCaretInSight(view);
    const bool onlyCarets = allSelectionsEmpty(view);
    const bool wholeDocument = !singleLine && onlyCarets && view->selectionSet().size() == 1;
    const SelectionSet selection = wholeDocument ? SelectionSet({ 0, buffer.size() }) : view->selectionSet();

    // From the top, since each line goes by the new indentation of those above.
    int64_t shift = 0;
    SelectionSet changed;
    std::wstring before, after; // the indentation of the last line that began outside a comment
    for (const SelectionRegion line : linesToReindent(view, selection))
    {
        const int64_t start = line.a + shift;
        const std::wstring desired = desiredIndentation(view, start);
        const bool forced = desired.empty() && forceIndent && singleLine && onlyCarets;
        std::wstring wanted = translatedIndentation(view, forced ? L"\t" : desired);
        const std::wstring present = whiteSpaceAt(view, start);
        if (selection.size() > 1 || !beginsInComment(buffer, start))
            before = present, after = wanted;
        else if (present.starts_with(before))
            wanted = after + present.substr(before.size()); // a comment moves as a whole
        if (wanted == present)
            continue;

        // Inserting behind the old indentation lets a selection keep the start of the line.
        const int64_t end = start + std::ssize(present);
        typeOver(buffer, { end, end }, wanted);
        buffer.eraseCharacters({ start, end });
        if (!forced)
            markAutomaticWhiteSpace(view, { start, start + std::ssize(wanted) });
        shift += std::ssize(wanted) - std::ssize(present);
        changed.add({ start, line.b + shift });
    }
    unfoldLines(view, changed);
    if (wasInSight)
        translateViewToShowSelection(view, false);
}
