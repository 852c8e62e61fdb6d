#include "ui/model/command.h"
#include "zuradev/core/wide_string.h"
#include "zuradev/ui/commands/clipboard.h"
#include "zuradev/ui/commands/clipboard_record.h"
#include "zuradev/ui/control/text_control.h"
#include "zuradev/ui/control/view_setting.h"
#include "zuradev/ui/text/buffer/text_buffer.h"
#include "zuradev/ui/text/editing/desired_indentation.h"
#include "zuradev/ui/text/editing/hard_lines.h"
#include "zuradev/ui/text/editing/indentation.h"
#include "zuradev/ui/text/editing/region_edits.h"
#include "zuradev/ui/text/editing/scoped_action.h"
#include "zuradev/ui/text/editing/show_in_view.h"
#include "zuradev/ui/text/editing/typing.h"
#include "zuradev/ui/text/syntax/syntax_manager.h"
#include "zuradev/ui/text/view/text_buffer_view.h"

namespace
{

using line_list = std::vector<std::wstring_view>;

// One more than there are line feeds. A zero character is text like any other.
line_list split_lines(std::wstring_view text)
{
    line_list lines;
    for (size_t end; (end = text.find('\n')) != text.npos; text.remove_prefix(end + 1))
        lines.push_back(text.substr(0, end));
    lines.push_back(text);
    return lines;
}

bool is_blank(std::wstring_view text)
{
    return std::ranges::all_of(text, isTabOrSpace);
}

std::wstring line_before(const SP<TextBufferView>& view, int64_t position)
{
    return view->buffer()->substr({ beginningOfHardLine(view, position), position });
}

// One line for each region, or none when there are more or fewer.
line_list lines_for_each(size_t regions, std::wstring_view text, bool line_wise)
{
    // A line feed at the end begins no further line.
    const line_list lines = split_lines(text.substr(0, text.size() - text.ends_with(L'\n')));
    // Carets copy their lines with an empty one between each two.
    const size_t step = line_wise ? 2 : 1;
    if (lines.size() != step * (regions - 1) + 1)
        return {};
    line_list one_each;
    for (size_t i = 0; i < lines.size(); i += step)
        one_each.push_back(lines[i]);
    return one_each;
}

void paste_above_lines(const SP<TextBufferView>& view, const SelectionSet& sel, std::wstring_view text,
                       const line_list& one_each)
{
    std::vector<int64_t> starts;
    for (const SelectionRegion region : sel)
        starts.push_back(beginningOfHardLine(view, region.begin()));
    for (size_t i = starts.size(); i-- > 0;)
        if (one_each.empty())
            view->buffer()->insertCharacters(starts[i], text);
        else
            view->buffer()->insertCharacters(starts[i], std::wstring(one_each[i]) + L'\n');
}

void paste_one_each(TextBuffer& buffer, const SelectionSet& sel, const line_list& lines)
{
    auto line = lines.rbegin();
    for (const SelectionRegion region : lastToFirst(sel))
        exchangeText(buffer, region, *line++, false);
}

// How many characters of indentation all lines with text share.
size_t common_indentation(const line_list& lines)
{
    std::optional<std::wstring_view> common;
    for (const std::wstring_view line : lines)
    {
        if (is_blank(line))
            continue;
        const std::wstring_view so_far = common.value_or(extractLeadingWhiteSpace(line).view());
        common = { so_far.begin(), std::ranges::mismatch(so_far, line).in1 };
    }
    return common.value_or(lines.back()).size();
}

std::wstring reindented(const line_list& lines, std::wstring_view first_indentation, std::wstring_view indentation)
{
    const size_t common = common_indentation(lines);
    std::wstring text;
    for (size_t i = 0; i < lines.size(); ++i)
    {
        if (i > 0)
            text += '\n';
        if (!lines[i].empty())
            text.append(i == 0 ? first_indentation : indentation)
                .append(lines[i].substr(std::min(common, lines[i].size())));
    }
    return text;
}

void paste_reindented(const SP<TextBufferView>& view, const SelectionSet& sel, std::wstring_view text,
                      const line_list& lines)
{
    for (const SelectionRegion region : lastToFirst(sel))
    {
        const std::wstring before = line_before(view, region.begin());
        if (before.empty())
        {
            const std::wstring desired = desiredIndentation(view, region.begin());
            typeOver(*view->buffer(), region, reindented(lines, desired, desired));
        }
        else if (is_blank(before))
            typeOver(*view->buffer(), region, reindented(lines, {}, before));
        else
            typeOver(*view->buffer(), region, text);
    }
}

void paste_text(const SP<TextBufferView>& view, const SelectionSet& sel, std::wstring_view text, bool line_wise,
                bool indent)
{
    const line_list one_each = sel.size() > 1 ? lines_for_each(sel.size(), text, line_wise) : line_list();
    if (line_wise)
        paste_above_lines(view, sel, text, one_each);
    else if (!one_each.empty())
        paste_one_each(*view->buffer(), sel, one_each);
    else if (indent)
        paste_reindented(view, sel, text, split_lines(text));
    else
        return rawInsertCharacters(view, sel, text);
    translateViewToShowSelectionSet(view, sel, false);
}

// A name from the clipboard need not be a grammar's.
void adopt_syntax(const SP<TextBufferView>& view, const std::string& syntax)
{
    if (!SyntaxManager::instance()->syntaxes().count(fromUtf8(syntax)) ||
        syntax == view_setting(view, "syntax", std::string()))
        return;
    view->control->assign_syntax(view->options(), syntax);
    view->options()->notify_change();
}

void detect_indentation(const SP<TextBufferView>& view)
{
    if (!view_setting(view, "detect_indentation", false))
        return;
    if (command* detect = view->control->find_command("detect_indentation"))
        detect->run({});
}

void detect_syntax(const SP<TextBufferView>& view, std::wstring_view text)
{
    text.remove_prefix(std::min(text.find_first_not_of('\n'), text.size()));
    if (!text.empty())
        adopt_syntax(view, toUtf8(SyntaxManager::instance()->syntaxForContent(text.substr(0, text.find('\n')))));
}

} // namespace

void pasteClipboard(const SP<TextBufferView>& view, const SelectionSet& sel, px_clipboard_t clipboard, bool indent,
                    bool allow_newlines)
{
    const TextBuffer& buffer = *view->buffer();
    if (buffer.isReadOnly() || sel.empty())
        return;

    string_buffer utf8, extra;
    px_copy_from_clipboard(clipboard, &utf8, clipboard_record::type, &extra);
    std::wstring text = fromUtf8(utf8);
    if (text.empty())
        return;
    const clipboard_record record = clipboard_record::read(extra);

    const bool fills_document =
        buffer.size() == 0 && view->control && view->options() && !view_setting(view, "is_widget", false);
    if (fills_document && !buffer.source())
        adopt_syntax(view, record.syntax);

    normaliseNewlines(text);
    if (!allow_newlines)
        text.resize(std::min(text.find('\n'), text.size()));
    const bool line_wise = record.line_wise && allow_newlines;

    // With the indentation that it had, the first line can be measured against the others.
    if (indent && !line_wise && sel.size() == 1 && is_blank(line_before(view, sel.front().begin())))
        text.insert(0, fromUtf8(record.leading_indentation));

    const ScopedAction action("", view->buffer());
    paste_text(view, sel, text, line_wise, indent);

    if (!fills_document)
        return;
    if (clipboard == px_clipboard_t::general)
        detect_indentation(view);
    detect_syntax(view, text);
}
