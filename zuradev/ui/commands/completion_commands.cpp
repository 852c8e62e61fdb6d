#include "px/main_queue.h"
#include "ui/model/command.h"
#include "zuradev/ui/commands/zuradev_text_commands.h"
#include "zuradev/ui/completion/completion_flags.h"
#include "zuradev/ui/completion/taken_completion.h"
#include "zuradev/ui/control/text_control.h"
#include "zuradev/ui/text/buffer/text_buffer.h"
#include "zuradev/ui/text/editing/undo_redo.h"

namespace
{

constexpr const char* best_completion = "insert_best_completion";

void auto_complete_command(const command_call& call)
{
    call.control->open_due_popup();
    if (!call.control->auto_complete)
        call.control->show_auto_complete_window(
            (call.arg("disable_auto_insert", false) ? completion_flag::disable_auto_insert : 0) |
            (call.arg("api_completions_only", false) ? completion_flag::api_completions_only : 0));
    else if (call.arg("next_completion_if_showing", true))
        call.control->next_completion();
}

void auto_complete_prev_command(const command_call& call)
{
    call.control->prev_completion();
}

// On a later turn, so that a plugin can run it while it is being asked for completions.
void hide_auto_complete_command(const command_call& call)
{
    px_set_timeout([control = SP<zuradev_text_control>(call.control)] { control->hide_auto_complete_window(); }, 0);
}

// With arguments it stands for one that has been taken before.
void commit_completion_command(const command_call& call)
{
    if (const auto taken = completion_from_args(call.view, call.args))
        insert_completion(call.view, *taken);
    else
        call.control->commit_completion();
}

void insert_best_completion_command(const command_call& call)
{
    call.control->insert_best_completion(call.arg("default", const_substring()), call.arg("index", -1),
                                         call.arg("exact", true) ? completion_flag::exact : 0);
}

void replace_completion_with_tab_command(const command_call& call)
{
    undo(call.view);
    call.control->find_command("insert")->run(value_map{ { "characters", "\t" } });
}

void replace_completion_with_auto_complete_command(const command_call& call)
{
    undo(call.view);
    call.control->show_auto_complete_window(0);
}

// How far a cycle through the completions has come stands in the label of the last undo group.
std::optional<value> last_completion_args(const command_call& call)
{
    const std::string label = call.buffer().lastCommand().command;
    const_substring name;
    value args;
    if (!parse_command(label, &name, &args) || name != best_completion || !args.is_map())
        return std::nullopt;
    return args;
}

bool can_cycle(const command_call& call)
{
    return call.buffer().canSoftUndo() && last_completion_args(call);
}

template <int step>
void cycle(const command_call& call)
{
    if (!can_cycle(call))
        return;
    value args = *last_completion_args(call);
    int index = 0;
    bool exact = true;
    get_child(args, "index", &index);
    get_child(args, "exact", &exact);

    // An exact completion has no neighbours, and one from the popup would not come back. So it stays, and a second
    // Tab is a Tab like any other.
    if (exact && step < 0)
        return;
    if (!exact)
    {
        args.as_map()["index"] = std::max<int64_t>(int64_t(index) + step, 0);
        softUndo(call.view);
    }
    call.control->find_command(best_completion)->run(args);
}

constexpr auto replace_completion_with_next_completion_command = cycle<1>;
constexpr auto replace_completion_with_prev_completion_command = cycle<-1>;

constexpr command_row rows[] = {
    { "auto_complete", auto_complete_command, undo_group::none },
    { "auto_complete_prev", auto_complete_prev_command, undo_group::none },
    { "hide_auto_complete", hide_auto_complete_command, undo_group::none },
    // These open a group when it is known what is inserted, and label it with that.
    { "commit_completion", commit_completion_command, undo_group::none },
    { best_completion, insert_best_completion_command, undo_group::none },

    { "replace_completion_with_tab", replace_completion_with_tab_command, undo_group::none },
    { "replace_completion_with_auto_complete", replace_completion_with_auto_complete_command, undo_group::none },
    {
        .name = "replace_completion_with_next_completion",
        .run = replace_completion_with_next_completion_command,
        .undo = undo_group::none,
        .is_enabled = can_cycle,
    },
    {
        .name = "replace_completion_with_prev_completion",
        .run = replace_completion_with_prev_completion_command,
        .undo = undo_group::none,
        .is_enabled = can_cycle,
    },
};

} // namespace

constinit const command_table completion_commands = rows;
