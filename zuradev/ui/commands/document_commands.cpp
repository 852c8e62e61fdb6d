#include "ui/settings/settings.h"
#include "zuradev/core/wide_string.h"
#include "zuradev/ui/commands/zuradev_text_commands.h"
#include "zuradev/ui/control/text_control.h"
#include "zuradev/ui/text/buffer/text_buffer.h"
#include "zuradev/ui/text/files/wide_path.h"
#include "zuradev/ui/text/syntax/syntax_manager.h"
#include "zuradev/ui/text/view/text_buffer_view.h"

namespace
{

// Settings

// Null when the arguments name no setting, or it has no value.
const value* named_setting(const command_call& call)
{
    const auto key = call.arg<std::string>("setting");
    return key && call.view->options() ? call.view->options()->find(*key) : nullptr;
}

void write_named_setting(const command_call& call, value written)
{
    const auto key = call.arg<std::string>("setting");
    if (!key || !call.view->options())
        return;
    call.view->options()->values[*key] = std::move(written);
    call.view->options()->notify_change();
}

void set_option_command(const command_call& call)
{
    if (const auto given = call.arg<const value*>("value"))
        write_named_setting(call, **given);
}

bool option_has_value(const command_call& call)
{
    const value* found = named_setting(call);
    const auto given = call.arg<const value*>("value");
    return found && given && *found == **given;
}

// "word_wrap" may be "auto", and then only the view knows.
bool option_is_on(const command_call& call)
{
    if (call.view->options() && call.arg("setting", const_substring()) == "word_wrap")
        return call.view->style().geometry.wordWrap;
    const value* found = named_setting(call);
    return found && *found == value(true);
}

void toggle_option_command(const command_call& call)
{
    write_named_setting(call, !option_is_on(call));
}

// The grammar

void set_file_type_command(const command_call& call)
{
    const auto syntax = call.arg<const_substring>("syntax");
    if (!syntax || !call.view->options())
        return;
    call.control->assign_syntax(call.view->options(), *syntax);
    call.view->options()->notify_change();
}

bool has_file_type(const command_call& call)
{
    const auto syntax = call.arg<const_substring>("syntax");
    return syntax && call.view->options() && call.control->has_syntax(call.view->options(), *syntax);
}

bool can_assign_file_type(const command_call& call)
{
    return call.arg<const_substring>("syntax") && call.buffer().source();
}

std::wstring extension_or_name(const BufferSource& file)
{
    const zevur::usubstring extension = zevur::extension(file.description());
    return (extension.empty() ? zevur::leaf_name(file.description()) : extension).str();
}

void assign_file_type_command(const command_call& call)
{
    if (!can_assign_file_type(call))
        return;
    SyntaxManager::instance()->assignExtensionToSyntax(extension_or_name(*call.buffer().source()),
                                                       call.arg("syntax", std::wstring()));
    set_file_type_command(call);
}

bool file_type_is_assigned(const command_call& call)
{
    return can_assign_file_type(call) &&
           SyntaxManager::instance()->syntaxForExtension(extension_or_name(*call.buffer().source())) ==
               call.arg("syntax", std::wstring());
}

void show_scope_name_command(const command_call& call)
{
    if (const SelectionSet& selection = call.view->selectionSet(); !selection.empty())
        show_status(call.buffer().syntaxName(selection.back().begin()).str());
}

// The file

std::optional<LineEnding> named_line_ending(const command_call& call)
{
    LineEnding ending{};
    if (!lineEndingFromDescription(call.arg("type", std::wstring()), ending))
        return std::nullopt;
    return ending;
}

void set_line_ending_command(const command_call& call)
{
    const auto ending = named_line_ending(call);
    if (!ending)
        return;
    call.buffer().lineEnding(*ending);
    call.buffer().markDirty();
}

bool has_line_ending(const command_call& call)
{
    return named_line_ending(call) == call.buffer().lineEnding();
}

void revert_command(const command_call& call)
{
    call.buffer().revert();
}

bool can_revert(const command_call& call)
{
    return call.buffer().canRevert();
}

FileEncoding named_encoding(const command_call& call)
{
    return fileEncodingFromDescription(call.arg("encoding", std::wstring()));
}

bool can_reopen(const command_call& call)
{
    return can_revert(call) && named_encoding(call) != FileEncoding::Undefined;
}

void reopen_command(const command_call& call)
{
    if (can_reopen(call))
        call.buffer().revertWithEncoding(named_encoding(call));
}

constexpr command_row rows[] = {
    { .name = "set_setting", .run = set_option_command, .undo = undo_group::none, .is_checked = option_has_value },
    { .name = "toggle_setting", .run = toggle_option_command, .undo = undo_group::none, .is_checked = option_is_on },
    {
        .name = "set_file_type",
        .run = set_file_type_command,
        .undo = undo_group::none,
        .in_widgets = false,
        .is_checked = has_file_type,
    },
    {
        .name = "assign_file_type",
        .run = assign_file_type_command,
        .undo = undo_group::none,
        .in_widgets = false,
        .is_enabled = can_assign_file_type,
        .is_checked = file_type_is_assigned,
    },
    { "show_scope_name", show_scope_name_command, undo_group::none },
    {
        .name = "set_line_ending",
        .run = set_line_ending_command,
        .undo = undo_group::none,
        .in_widgets = false,
        .is_checked = has_line_ending,
    },
    {
        .name = "revert",
        .run = revert_command,
        .undo = undo_group::none,
        .in_widgets = false,
        .is_enabled = can_revert,
    },
    {
        .name = "reopen",
        .run = reopen_command,
        .undo = undo_group::none,
        .in_widgets = false,
        .is_enabled = can_reopen,
    },
};

} // namespace

constinit const command_table document_commands = rows;
