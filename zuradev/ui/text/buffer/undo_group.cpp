#include "zuradev/ui/text/buffer/undo_group.h"

#include "base/log.h"
#include "ui/model/command.h"
#include "ui/settings/value_conversion.h"
#include "zuradev/ui/text/buffer/text_buffer.h"

namespace
{

// From the making of a group, not from its last extension: typing without a pause still gives several.
constexpr int64_t mergeWindowMs = 2000;

constexpr size_t actionsInPiece = 1024;

struct Typing
{
    const_substring name;
    value_map args;
    std::string characters;
};

std::optional<Typing> parseTyping(const_substring command)
{
    Typing typing;
    value args;
    if (!parse_command(command, &typing.name, &args) || !get_child(args, "characters", &typing.characters))
        return std::nullopt;
    typing.args = std::move(args.as_map());
    return typing;
}

// The command that types both texts, unless the second is the white space that begins a new word, or takes a completion
// before it types.
std::optional<std::string> joinedTyping(const_substring first, const_substring second)
{
    std::optional<Typing> old = parseTyping(first);
    const std::optional<Typing> added = parseTyping(second);
    if (!old || !added || old->name != added->name || added->args.size() > 1)
        return std::nullopt;
    if ((added->characters == " " || added->characters == "\n") && !old->characters.ends_with(added->characters))
        return std::nullopt;
    old->args["characters"] = old->characters + added->characters;
    return make_command_string(old->name, std::move(old->args));
}

} // namespace

TransientState::TransientState(const TextBuffer& buffer) : dependentTexts(buffer.dependents.all())
{
    selections.reserve(buffer.selections().size());
    for (const TextBufferSelection* selection : buffer.selections())
        selections.push_back(selection->state());
}

void TransientState::restore(TextBuffer& buffer) const
{
    buffer.dependents.replaceAll(dependentTexts);
    for (TextBufferSelection* selection : buffer.selections())
        for (const TextBufferSelection::SelectionState& state : selections)
            if (state.selection == selection->serialNumber())
                selection->restore(state);
}

void UndoActionGroup::add(UndoAction action)
{
    if (actions.empty() || actions.back().size() >= actionsInPiece)
        actions.emplace_back().reserve(actions.size() > 1 ? actionsInPiece : 0);
    actions.back().push_back(std::move(action));
}

void UndoActionGroup::append(UndoActionGroup&& later)
{
    std::ranges::move(later.actions, std::back_inserter(actions));
    std::ranges::move(later.lines, std::back_inserter(lines));
    textAfter = later.textAfter;
    if (!fileBefore)
        fileBefore = later.fileBefore;
    // An undo now takes back more than the reload, and that is to be redone.
    redoableBefore.clear();
}

bool isTyping(const_substring command)
{
    return command.begins_with("insert ") || command.begins_with("overwrite ");
}

bool canExtendGroup(UndoActionGroup& group, const_substring command, int count, NamePool& commandStrings, int64_t now)
{
    if (now - group.time > mergeWindowMs)
        return false;

    if (isTyping(group.command.str()) && isTyping(command))
    {
        const std::optional<std::string> joined = joinedTyping(group.command.str(), command);
        if (joined)
            group.command = commandStrings.intern(*joined);
        return joined.has_value();
    }

    if (command.empty() || command != const_substring(group.command.str()))
        return false;
    group.count += count;
    return true;
}

std::string sequenceCommand(std::span<const std::unique_ptr<UndoActionGroup>> groups)
{
    value_array commands;
    for (const auto& group : groups)
    {
        const std::string& command = group->command.str();
        if (command.empty())
            continue;

        const_substring name;
        value args;
        if (!parse_command(command, &name, &args))
            log_helper() << "Warning: Unable to glue correctly, cmd string: " << command;
        commands.insert(commands.end(), size_t(group->count), value_array{ name, args });
    }
    return make_command_string("sequence", value_map{ { "commands", std::move(commands) } });
}
