#include "base/log.h"
#include "ui/model/command.h"
#include "zuradev/ui/commands/macro.h"
#include "zuradev/ui/commands/zuradev_text_commands.h"
#include "zuradev/ui/control/text_control.h"
#include "zuradev/ui/text/buffer/text_buffer.h"
#include "zuradev/ui/text/editing/undo_redo.h"

namespace
{

// The prefix and the caption of the command that made a step of the history; the fallback when the control has none.
std::string name_step(const command_call& call, const char* prefix, const CommandHistoryEntry& step,
                      const char* fallback = "")
{
    const_substring name;
    value args;
    command* maker = parse_command(step.command, &name, &args) ? call.control->find_command(name) : nullptr;
    string_buffer scratch;
    return maker ? std::string(prefix) + maker->description(args, &scratch) : fallback;
}

template <auto step>
std::string undo_caption(const command_call& call)
{
    return name_step(call, "Undo ", (call.buffer().*step)());
}

template <auto step>
std::string redo_caption(const command_call& call)
{
    return name_step(call, "Redo ", (call.buffer().*step)());
}

std::string repeat_caption(const command_call& call)
{
    return name_step(call, "Repeat ", call.buffer().lastModifingCommand());
}

template <auto operation>
auto on_buffer(const command_call& call)
{
    return (call.buffer().*operation)();
}

void undo_command(const command_call& call)
{
    show_status(name_step(call, "Undo: ", call.buffer().lastModifingCommand(), "Undo"));
    undo(call.view);
}

void redo_command(const command_call& call)
{
    show_status(name_step(call, "Redo: ", call.buffer().nextModifingCommand(), "Redo"));
    redo(call.view);
}

void repeat(zuradev_text_control* control)
{
    control->buffer()->sealUndoGroup();
    const CommandHistoryEntry last = control->buffer()->lastModifingCommand();

    const_substring name;
    value args;
    if (!parse_command(last.command, &name, &args))
    {
        log_helper() << "Unable to parse command " << last.command;
        return;
    }
    if (!control->find_command(name))
    {
        log_helper() << "Unknown command " << name;
        return;
    }
    // The repeated command may be a plugin's that repeats in its turn, so this nests as macros do.
    runMacro(control, std::vector(size_t(last.count), macro_step(name, args)));
}

void repeat_command(const command_call& call)
{
    repeat(call.control);
}

bool can_repeat(const command_call& call)
{
    return !call.buffer().lastModifingCommand().command.empty();
}

// What "redo_or_repeat" does: after an undo it redoes, after an edit it repeats, and after the last redo nothing.
bool would_repeat(const TextBuffer& buffer)
{
    return !buffer.canRedo() && !buffer.lastChangeByUndo();
}

void redo_or_repeat_command(const command_call& call)
{
    if (would_repeat(call.buffer()))
        repeat(call.control);
    else
        redo(call.view);
}

bool can_redo_or_repeat(const command_call& call)
{
    return would_repeat(call.buffer()) ? call.buffer().canUndo() : call.buffer().canRedo();
}

std::string redo_or_repeat_caption(const command_call& call)
{
    return would_repeat(call.buffer()) ? name_step(call, "Repeat ", call.buffer().lastModifingCommand(), "Redo")
                                       : name_step(call, "Redo ", call.buffer().nextModifingCommand(), "Redo");
}

// Glued groups are labelled with it, so that they can be repeated and recorded.
void sequence_command(const command_call& call)
{
    const auto entries = call.arg<const value_array*>("commands");
    if (!entries)
        return;
    std::vector<value> steps;
    for (const value& entry : **entries)
        if (const value_array* parts = nullptr;
            from_value(entry, &parts) && !parts->empty() && parts->at(0).is_string())
            steps.push_back(macro_step(parts->at(0).as_string(), parts->size() > 1 ? parts->at(1) : value()));
    runMacro(call.control, std::move(steps));
}

constexpr command_row rows[] = {
    {
        .name = "undo",
        .run = undo_command,
        .undo = undo_group::none,
        .is_enabled = on_buffer<&TextBuffer::canUndo>,
        .description = undo_caption<&TextBuffer::lastModifingCommand>,
    },
    {
        .name = "redo",
        .run = redo_command,
        .undo = undo_group::none,
        .is_enabled = on_buffer<&TextBuffer::canRedo>,
        .description = redo_caption<&TextBuffer::nextModifingCommand>,
    },
    {
        .name = "soft_undo",
        .run = on_view<softUndo>,
        .undo = undo_group::none,
        .is_enabled = on_buffer<&TextBuffer::canSoftUndo>,
        .description = undo_caption<&TextBuffer::lastCommand>,
    },
    {
        .name = "soft_redo",
        .run = on_view<softRedo>,
        .undo = undo_group::none,
        .is_enabled = on_buffer<&TextBuffer::canSoftRedo>,
        .description = redo_caption<&TextBuffer::nextCommand>,
    },
    {
        .name = "repeat",
        .run = repeat_command,
        .undo = undo_group::none,
        .is_enabled = can_repeat,
        .description = repeat_caption,
    },
    {
        .name = "redo_or_repeat",
        .run = redo_or_repeat_command,
        .undo = undo_group::none,
        .is_enabled = can_redo_or_repeat,
        .description = redo_or_repeat_caption,
    },

    { "mark_undo_groups_for_gluing", on_buffer<&TextBuffer::markUndoGroupsForGluing>, undo_group::none },
    { "maybe_mark_undo_groups_for_gluing", on_buffer<&TextBuffer::maybeMarkUndoGroupsForGluing>, undo_group::none },
    { "unmark_undo_groups_for_gluing", on_buffer<&TextBuffer::unmarkUndoGroupsForGluing>, undo_group::none },
    { "glue_marked_undo_groups", on_buffer<&TextBuffer::glueMarkedUndoGroups>, undo_group::none },
    { "sequence", sequence_command },
};

} // namespace

constinit const command_table undo_commands = rows;
