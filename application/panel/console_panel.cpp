#include "application/panel/console_panel.h"

#include "application/panel/console_scroll_area_control.h"
#include "application/panel/log_funnel.h"
#include "application/panel/panel_parts.h"
#include "base/unicode.h"
#include "ui/settings/settings.h"
#include "ui/widgets/grid_container.h"
#include "zuradev/core/wide_string.h"
#include "zuradev/ui/control/history_text_control.h"
#include "zuradev/ui/control/text_control_handler.h"
#include "zuradev/ui/control/text_entry.h"
#include "zuradev/ui/text/buffer/text_buffer.h"
#include "zuradev/ui/text/editing/scoped_action.h"
#include "zuradev/ui/text/view/text_buffer_view.h"

namespace
{

constexpr uint32_t max_lines = 3000;

void append_and_trim(const SP<TextBuffer>& log, const std::wstring& text)
{
    const ScopedAction action("", log);
    log->setReadOnly(false);
    log->insertCharacters(log->size(), text);
    if (const uint32_t lines = log->countNewlines(); lines > max_lines)
        log->eraseCharacters({ 0, log->extractTextPoint(int(lines - max_lines), 0) });
    log->setReadOnly(true);
}

} // namespace

console_panel::console_panel(settings_loader* loader)
    : input(new history_text_control(&input_history, { loader }, false)),
      output(new zuradev_widget_control({ loader }, false))
{
    output->assign_handler(nullptr);
    output->buffer()->setReadOnly(true);
    output->view->options()->values["word_wrap"] = true;
    output->view->options()->notify_change();

    const auto grid = make_sp<grid_container>(2, 1);
    grid->row_weights[0] = grid->column_weights[0] = 1;
    grid->add_managed_child(new console_scroll_area_control(output, output.get()), 0, 0, align_top | align_left);
    grid->add_managed_child(wrap_with_text_entry(input), 1, 0, align_top | align_left);
    add_child(make_panel_frame(grid));
    input->acquire_input_focus(this);

    add_funnel_listener(this);
}

console_panel::~console_panel()
{
    remove_funnel_listener(this);
}

const SP<TextBufferView>& console_panel::get_output_view() const
{
    return output->view;
}

void console_panel::on_message_logged(log_header header, const char* text)
{
    const SP<TextBuffer>& log = output->buffer();
    append_and_trim(log, fromUtf8(replace_invalid_utf8(text)) + (header.partial ? L"" : L"\n"));
    if (log->actionDepth() == 0)
        log->clearUndoStack();
    // A hidden console lays out nothing: it goes to its end when it is shown.
    if (get_window())
        scroll_to_end(true);
}

void console_panel::show(sheet* shown, const value&)
{
    current_sheet = shown;
    input->acquire_input_focus();
    // Where its end is depends on the size that the window is about to give it.
    if (parent())
    {
        parent()->mark_layout_dirty();
        parent()->update_layout();
    }
    scroll_to_end(false);
}

void console_panel::scroll_to_end(bool animate)
{
    update_layout();
    output->view->setTranslationY(output->view->maximumTranslation().y, animate);
}

bool console_panel::pre_handle_event(const px_event_t* event)
{
    if (!is_plain_enter(event))
        return dialog_panel_control::pre_handle_event(event);
    enter_line();
    return true;
}

void console_panel::enter_line()
{
    const std::string line = input->get_text();
    input_history.commit_entry(line);
    on_message_logged({}, (">>> " + line).c_str());
    if (!line.empty() && run_line)
        run_line(line, current_sheet ? SP(current_sheet->get_view()) : nullptr);
}
