#include "zuradev/core/wide_string.h"
#include "zuradev/ui/commands/zuradev_text_commands.h"
#include "zuradev/ui/completion/taken_completion.h"
#include "zuradev/ui/control/text_control.h"
#include "zuradev/ui/text/editing/deleting.h"
#include "zuradev/ui/text/editing/fields.h"
#include "zuradev/ui/text/editing/indent_lines.h"
#include "zuradev/ui/text/editing/join_lines.h"
#include "zuradev/ui/text/editing/tags.h"
#include "zuradev/ui/text/editing/typing.h"
#include "zuradev/ui/text/snippet/snippet_insertion.h"

namespace
{

template <auto type>
void typing_command(const command_call& call)
{
    const auto characters = call.arg<const_substring>("characters");
    if (!characters)
        return;
    std::string_view text = characters->view();
    if (!call.control->allow_newlines())
        text = text.substr(0, text.find('\n'));

    // Bytes that are no UTF-8 convert to nothing, which would take the place of the selected text.
    const std::wstring decoded = fromUtf8(text);
    if (decoded.empty() != text.empty())
        return;
    if (const auto taken = completion_from_args(call.view, call.arg("completion", value())))
        insert_completion(call.view, *taken);
    type(call.view, decoded);
}

constexpr auto insert_command = typing_command<insertAndDecodeCharacters>;
constexpr auto overwrite_command = typing_command<overwriteAndDecodeCharacters>;

void left_delete_command(const command_call& call)
{
    leftDeleteCharacters(call.view, true);
}

void reindent_command(const command_call& call)
{
    reindent(call.view, call.arg("single_line", true), call.arg("force_indent", true));
}

SnippetVariables snippet_variables(const value_map& args)
{
    SnippetVariables variables;
    for (const auto& [key, member] : args)
        if (member.is_string() && key != "contents" && key != "platform")
            variables[fromUtf8(key)] = fromUtf8(member.as_string());
    return variables;
}

void insert_snippet_command(const command_call& call)
{
    if (const auto name = call.arg<std::wstring>("name"))
        insertSnippetByName(call.view, 0, *name, {});
    else if (const auto contents = call.arg<std::wstring>("contents"))
        insertSnippet(call.view, 0, *contents, snippet_variables(call.args.as_map()));
}

bool has_fields(const command_call& call)
{
    return hasPrevField(call.view) || hasNextField(call.view);
}

constexpr command_row rows[] = {
    { .name = "insert", .run = insert_command, .caption = "Insert Characters" },
    { .name = "overwrite", .run = overwrite_command, .caption = "Overwrite Characters" },
    { "toggle_overwrite", [](const command_call& call) { call.control->toggle_overwrite(); } },
    { "left_delete", left_delete_command },
    { "right_delete", on_view<rightDeleteCharacters> },

    { "indent", [](const command_call& call) { indent(call.view, L"\t"); } },
    { "unindent", on_view<unindent> },
    { "reindent", reindent_command },
    { "join_lines", on_view<joinLines> },
    { "close_tag", on_view<closeTag> },
    { .name = "fold_tag_attributes", .run = on_view<foldTagAttributes>, .in_widgets = false },

    { "insert_snippet", insert_snippet_command },
    { .name = "next_field", .run = on_view<nextField>, .is_enabled = on_view<hasNextField> },
    { .name = "prev_field", .run = on_view<prevField>, .is_enabled = on_view<hasPrevField> },
    { .name = "clear_fields", .run = on_view<clearFields>, .is_enabled = has_fields },
};

} // namespace

constinit const command_table typing_commands = rows;
