#include "application/window/results_tab.h"

#include "application/find/search_report.h"
#include "application/window/edit_window.h"
#include "application/window/window_find.h"
#include "zuradev/core/wide_string.h"
#include "zuradev/ui/text/buffer/text_buffer.h"
#include "zuradev/ui/text/editing/scoped_action.h"
#include "zuradev/ui/text/view/text_buffer_view.h"

namespace
{

constexpr wchar_t tab_name[] = L"Find Results";

SP<text_sheet> find_results_tab(const edit_window& window)
{
    const std::vector<sheet*> tabs = window.get_sheets();
    const auto found = std::ranges::find_if(tabs, [](const sheet* tab) { return is_results_tab(*tab); });
    return found != tabs.end() ? as_text_sheet(*found) : nullptr;
}

SP<text_sheet> show_results_tab(edit_window& window)
{
    if (SP<text_sheet> known = find_results_tab(window))
    {
        window.select_sheet(known.get());
        return known;
    }
    const SP<text_sheet> made = window.new_file("");
    made->get_buffer().name = tab_name;
    made->get_buffer().scratch = true;
    announce_new_name(made->get_buffer());
    return made;
}

} // namespace

bool is_results_tab(const sheet& tab)
{
    return tab.get_buffer().scratch && tab.get_buffer().name == tab_name && tab.get_file_path().empty();
}

SP<text_sheet> show_empty_results_tab(edit_window& window)
{
    const SP<text_sheet> tab = show_results_tab(window);
    tab->get_buffer().clear(true);

    TextBufferView& view = *tab->get_view();
    view.setTranslation({}, false);
    view.options()->values["result_file_regex"] = report_file_regex;
    view.options()->values["result_line_regex"] = report_line_regex;
    view.options()->values["result_base_dir"] = "";
    view.options()->notify_change();
    window.finder().maybe_set_as_result_buffer(tab->get_text_control());
    return tab;
}

void append_results(text_sheet& tab, std::wstring_view text)
{
    const SP<TextBufferView> view = tab.get_view();
    TextBuffer& buffer = *view->buffer();
    {
        // A caret at the end would be pushed along, and have no result after it.
        const ScopedAction action("", view->buffer());
        SelectionSet selection = view->selectionSet();
        buffer.insertCharacters(buffer.size(), text, true);
        view->autoSelectionSet() = std::move(selection);
    }
    // One that was saved in the meantime is unsaved again.
    if (is_results_tab(tab))
        buffer.clearUndoStack();
}

void append_to_results(const edit_window& window, const std::string& line)
{
    if (const SP<text_sheet> tab = find_results_tab(window))
        append_results(*tab, fromUtf8(line + '\n'));
}
