#include "zuradev/core/string_util.h"
#include "zuradev/core/wide_string.h"
#include "zuradev/ui/commands/clipboard.h"
#include "zuradev/ui/commands/clipboard_record.h"
#include "zuradev/ui/commands/command_row.h"
#include "zuradev/ui/control/view_setting.h"
#include "zuradev/ui/text/buffer/text_buffer.h"
#include "zuradev/ui/text/editing/deleting.h"
#include "zuradev/ui/text/editing/hard_lines.h"
#include "zuradev/ui/text/editing/indentation.h"
#include "zuradev/ui/text/editing/region_mapping.h"
#include "zuradev/ui/text/editing/scoped_action.h"
#include "zuradev/ui/text/editing/selection_queries.h"
#include "zuradev/ui/text/view/text_buffer_view.h"

namespace
{

SelectionSet lines_of_carets(const SP<TextBufferView>& view)
{
    return mapRegions(view->selectionSet(),
                      [&](SelectionRegion caret) { return expandToShownLineIncludingNewline(view, caret); });
}

// The characters of the regions, with one between each two.
int64_t joined_length(const SelectionSet& regions)
{
    int64_t length = std::ssize(regions) - 1;
    for (const SelectionRegion region : regions)
        length += region.size();
    return std::max<int64_t>(length, 0);
}

std::string leading_indentation(const SP<TextBufferView>& view)
{
    if (view->selectionSet().size() != 1)
        return {};
    const int64_t begin = view->selectionSet().front().begin(), lineStart = beginningOfHardLine(view, begin);
    const std::wstring indentation = whiteSpaceAt(view, lineStart);
    const size_t column = size_t(begin - lineStart);
    return column <= indentation.size() ? toUtf8(indentation.substr(0, column)) : "";
}

} // namespace

uint32_t copySelection(const SP<TextBufferView>& view, px_clipboard_t clipboard)
{
    if (!hasSelection(view))
        return 0;

    const bool line_wise = !hasNonEmptySelectionRegion(view);
    SelectionSet copied = line_wise ? lines_of_carets(view) : view->selectionSet();
    copied.removeEmptySelectionRegions();
    // An empty last line has merged with the one before it, but its caret gets a piece too.
    const SelectionRegion last_line = expandToShownLineIncludingNewline(view, view->selectionSet().back());
    if (line_wise && last_line.empty())
        copied.unsafeAdd(last_line);
    const auto text = std::make_shared<string_buffer>();
    clipboard_record record{ line_wise, view_setting(view, "syntax", std::string()), leading_indentation(view) };
    for (const SelectionRegion region : copied)
    {
        if (!record.lengths.empty())
            text->push_back('\n');
        const size_t begin = text->size();
        view->buffer()->storage().appendUtf8(region, text.get());
        record.lengths.push_back(int32_t(text->size() - begin));
    }
    int64_t count = joined_length(copied);
    if (line_wise && !text->view().view().ends_with('\n'))
    {
        text->push_back('\n');
        ++count;
        ++record.lengths.back();
    }

    px_copy_to_clipboard(clipboard, text, clipboard_record::type, record.bytes());
    if (clipboard == px_clipboard_t::general)
        show_status("Copied " + zevur::counted(size_t(count), "character", "characters"));
    return uint32_t(count);
}

void cutSelection(const SP<TextBufferView>& view)
{
    const uint32_t count = copySelection(view, px_clipboard_t::general);
    if (count == 0 || view->buffer()->isReadOnly())
        return;

    const ScopedAction action("", view->buffer());
    if (!hasNonEmptySelectionRegion(view))
        view->mutableSelectionSet() = lines_of_carets(view);
    collapseSelectionRegions(view);
    show_status("Cut " + zevur::counted(count, "character", "characters"));
}
