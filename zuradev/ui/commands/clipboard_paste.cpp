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

void paste_above_lines(const SP<TextBufferView>& view, const SelectionSet& sel, std::wstring_view text,
                       const line_list& lines)
{
    std::vector<int64_t> starts;
    for (const SelectionRegion region : sel)
        starts.push_back(beginningOfHardLine(view, region.begin()));

    const bool one_each = lines.size() == starts.size();
    for (size_t i = starts.size(); i-- > 0;)
    {
        const auto piece = one_each ? text.substr(size_t(lines[i].data() - text.data()), lines[i].size() + 1) : text;
        if (!piece.empty())
            view->buffer()->insertCharacters(starts[i], piece);
    }
}

void deal_out_lines(TextBuffer& buffer, const SelectionSet& sel, const line_list& lines)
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
    const line_list lines = split_lines(text);
    if (line_wise)
        paste_above_lines(view, sel, text, lines);
    else if (sel.size() > 1 && sel.size() == lines.size())
        deal_out_lines(*view->buffer(), sel, lines);
    else if (indent)
        paste_reindented(view, sel, text, lines);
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
