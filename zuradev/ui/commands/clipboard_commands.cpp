#include "zuradev/ui/commands/clipboard.h"
#include "zuradev/ui/commands/zuradev_text_commands.h"
#include "zuradev/ui/control/text_control.h"
#include "zuradev/ui/control/view_setting.h"
#include "zuradev/ui/text/editing/selection_queries.h"
#include "zuradev/ui/text/view/text_buffer_view.h"

namespace
{

void copy_command(const command_call& call)
{
    copySelection(call.view, px_clipboard_t::general);
}

bool can_copy(const command_call& call)
{
    return hasNonEmptySelectionRegion(call.view) ||
           (hasSelection(call.view) && view_setting(call.view, "copy_with_empty_selection", true));
}

template <bool indent>
void paste(const command_call& call)
{
    const bool from_selection = call.arg("clipboard", const_substring()) == "selection";
    pasteClipboard(call.view, call.view->selectionSet(),
                   from_selection ? px_clipboard_t::selection : px_clipboard_t::general, indent,
                   call.control->allow_newlines());
}

constexpr auto paste_command = paste<false>;
constexpr auto paste_and_indent_command = paste<true>;

constexpr command_row rows[] = {
    // Their groups are kept so that macros record them.
    { .name = "cut", .run = on_view<cutSelection>, .undo = undo_group::kept_if_empty, .is_enabled = can_copy },
    { .name = "copy", .run = copy_command, .undo = undo_group::kept_if_empty, .is_enabled = can_copy },

    { "paste", paste_command },
    { .name = "paste_and_indent", .run = paste_and_indent_command, .caption = "Paste and Indent" },
};

} // namespace

constinit const command_table clipboard_commands = rows;
