#include "ui/model/command.h"
#include "zuradev/core/notification_manager.h"
#include "zuradev/core/string_util.h"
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
#include "zuradev/ui/text/syntax/syntax_manager.h"
#include "zuradev/ui/text/view/text_buffer_view.h"

namespace
{

using std::string_view;
using line_list = std::vector<string_view>;

// What one paste may add by repeating its text.
constexpr uint64_t most_repeated_bytes = 200'000'000;

// The lines of a text, one more than it has line feeds. A zero character is text like any other.
class line_reader
{
public:
    explicit line_reader(string_view text) : rest(text) {}

    bool read(string_view* line)
    {
        if (ended)
            return false;
        const size_t length = rest.find('\n');
        ended = length == rest.npos;
        *line = rest.substr(0, length);
        rest.remove_prefix(ended ? rest.size() : length + 1);
        return true;
    }

private:
    string_view rest;
    bool ended = false;
};

bool is_blank(std::wstring_view text)
{
    return std::ranges::all_of(text, isTabOrSpace);
}

// A line feed at the end begins no further line.
string_view without_last_newline(string_view text)
{
    return text.substr(0, text.size() - text.ends_with('\n'));
}

// One line for each region, or none when there are more or fewer.
line_list lines_for_each(size_t regions, string_view text)
{
    line_reader reader(without_last_newline(text));
    line_list one_each;
    for (string_view line; one_each.size() <= regions && reader.read(&line);)
        one_each.push_back(line);
    return one_each.size() == regions ? one_each : line_list();
}

// What each caret copied, or none when the regions are more or fewer, or the text is another.
line_list pieces_for_each(size_t regions, string_view text, const std::vector<int32_t>& lengths)
{
    line_list one_each;
    size_t begin = 0;
    for (const int32_t length : lengths)
    {
        one_each.push_back(text.substr(std::min(begin, text.size()), size_t(length)));
        begin += one_each.back().size() + 1;
    }
    return lengths.size() == regions && begin == text.size() + 1 ? one_each : line_list();
}

std::wstring line_before(const SP<TextBufferView>& view, int64_t position)
{
    return view->buffer()->substr({ beginningOfHardLine(view, position), position });
}

void paste_above_lines(const SP<TextBufferView>& view, const SelectionSet& sel, string_view text,
                       const line_list& one_each)
{
    std::vector<int64_t> starts;
    for (const SelectionRegion region : sel)
        starts.push_back(expandToShownLine(view, region).begin());
    for (size_t i = starts.size(); i-- > 0;)
        view->buffer()->insertUtf8(starts[i], one_each.empty() ? text : one_each[i]);
}

void paste_one_each(TextBuffer& buffer, const SelectionSet& sel, const line_list& lines)
{
    auto line = lines.rbegin();
    for (const SelectionRegion region : lastToFirst(sel))
        exchangeText(buffer, region, fromUtf8(*line++), false);
}

// How many characters of indentation all lines with text share.
size_t common_indentation(string_view text)
{
    std::optional<string_view> common;
    string_view line;
    for (line_reader reader(text); (!common || !common->empty()) && reader.read(&line);)
    {
        const string_view indentation(line.begin(), std::ranges::find_if_not(line, isTabOrSpace));
        if (indentation.size() < line.size())
            common = { indentation.begin(), std::ranges::mismatch(common.value_or(indentation), indentation).in2 };
    }
    return common.value_or(line).size();
}

// With the indentation in place of that many characters of each line.
std::string reindented(string_view text, size_t common, string_view first_indentation, string_view indentation)
{
    std::string result;
    line_reader reader(text);
    for (string_view line; reader.read(&line);)
    {
        const bool is_first = line.data() == text.data();
        if (!is_first)
            result += '\n';
        if (line.empty())
            continue;
        result.append(is_first ? first_indentation : indentation).append(line.substr(std::min(common, line.size())));
    }
    return result;
}

// Inserts first, so that a snippet field which the text fills stays open.
void paste_over(TextBuffer& buffer, SelectionRegion region, const_substring text)
{
    const int64_t count = text.empty() ? 0 : buffer.insertUtf8(region.begin(), text);
    buffer.eraseCharacters({ region.a + count, region.b + count });
}

void paste_reindented(const SP<TextBufferView>& view, const SelectionSet& sel, string_view text)
{
    const size_t common = common_indentation(text);
    for (const SelectionRegion region : lastToFirst(sel))
    {
        // The line itself may be megabytes long, and hold thousands of the regions.
        const int64_t column = region.begin() - beginningOfHardLine(view, region.begin());
        const std::wstring before = getIndentation(view, region.begin()).substr(0, size_t(column));
        const bool is_indented = std::ssize(before) == column;
        const std::string wanted = toUtf8(column == 0 ? desiredIndentation(view, region.begin()) : before);
        if (!is_indented || (common == 0 && wanted.empty()))
            paste_over(*view->buffer(), region, text);
        else
            paste_over(*view->buffer(), region, reindented(text, common, column == 0 ? wanted : "", wanted));
    }
}

// Many carets that each get a long text would take more memory than there is.
bool is_too_much(size_t regions, string_view text)
{
    const uint64_t bytes = uint64_t(text.size()) * regions;
    if (regions == 1 || bytes <= most_repeated_bytes)
        return false;
    reportError("Unable to paste: the clipboard's text at each of " +
                zevur::counted(regions, "selection", "selections") + " makes " + std::to_string(bytes / 1'000'000) +
                " MB.");
    return true;
}

void paste_text(const SP<TextBufferView>& view, const SelectionSet& sel, string_view text, const line_list& one_each,
                bool line_wise, bool indent)
{
    if (one_each.empty() && is_too_much(sel.size(), text))
        return;
    if (line_wise)
        paste_above_lines(view, sel, text, one_each);
    else if (!one_each.empty())
        paste_one_each(*view->buffer(), sel, one_each);
    else if (indent)
        paste_reindented(view, sel, text);
    else
        for (const SelectionRegion region : lastToFirst(sel))
            paste_over(*view->buffer(), region, text);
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

void detect_syntax(const SP<TextBufferView>& view, string_view text)
{
    text.remove_prefix(std::min(text.find_first_not_of('\n'), text.size()));
    if (!text.empty())
        adopt_syntax(view,
                     toUtf8(SyntaxManager::instance()->syntaxForContent(fromUtf8(text.substr(0, text.find('\n'))))));
}

} // namespace

void pasteClipboard(const SP<TextBufferView>& view, const SelectionSet& sel, px_clipboard_t clipboard, bool indent,
                    bool allow_newlines)
{
    const TextBuffer& buffer = *view->buffer();
    if (buffer.isReadOnly() || sel.empty())
        return;

    const px_clipboard_contents found = px_share_clipboard(clipboard, clipboard_record::type);
    if (!found.text || found.text->empty())
        return;
    const clipboard_record record = clipboard_record::read(found.data.value_or(""));

    const bool is_field = view_setting(view, "is_widget", false);
    const bool fills_document = buffer.size() == 0 && view->control && view->options() && !is_field;
    if (fills_document && !buffer.source())
        adopt_syntax(view, record.syntax);

    // The clipboard's text may be long, and is copied only to be changed.
    string_view text = found.text->view().view();
    std::string changed;
    if (text.find('\r') != text.npos)
    {
        changed = text;
        normaliseNewlines(changed);
        text = changed;
    }
    if (!allow_newlines)
        text = text.substr(0, text.find('\n'));
    // Whoever copies a line without having selected it, and puts it into a field, means what it says.
    if (is_field && record.line_wise && text.ends_with('\n'))
        text.remove_suffix(1);
    const bool line_wise = record.line_wise && allow_newlines && !is_field;

    // With the indentation that it had, the first line can be measured against the others.
    if (indent && !line_wise && !record.leading_indentation.empty() && sel.size() == 1 &&
        is_blank(line_before(view, sel.front().begin())))
        text = changed = record.leading_indentation + std::string(text);

    line_list one_each;
    if (sel.size() > 1)
        one_each = pieces_for_each(sel.size(), text, record.lengths);
    if (sel.size() > 1 && one_each.empty() && !line_wise)
        one_each = lines_for_each(sel.size(), text);

    const ScopedAction action("", view->buffer());
    paste_text(view, sel, text, one_each, line_wise, indent);

    if (!fills_document)
        return;
    if (clipboard == px_clipboard_t::general)
        detect_indentation(view);
    detect_syntax(view, text);
}
