// One step of the history of a buffer.
#pragma once

#include "zuradev/ui/text/buffer/compact_character_buffer.h"
#include "zuradev/ui/text/buffer/dependent_text.h"
#include "zuradev/ui/text/buffer/text_buffer_selection.h"
#include "zuradev/ui/text/encoding/file_format.h"
#include "zuradev/ui/text/token/detached_lines.h"

#include <optional>
#include <span>

// Small, since a command at many carets makes hundreds of thousands.
struct UndoAction
{
    enum Type : uint64_t
    {
        Erase,
        Insert,
        TakeLines, // a long erasure: what was erased are the last lines of the group that are not yet accounted for
    };

    UndoAction(Type type, SelectionRegion region, CompactCharacterBuffer text = {})
        : type(type), length(region.size()), begin(region.begin()), text(std::move(text))
    {}
    SelectionRegion region() const { return { begin, begin + length }; }

    Type type : 2;
    int64_t length : 62;
    int64_t begin;
    CompactCharacterBuffer text; // what was erased
};

// All that undo brings back besides the text.
struct TransientState
{
    explicit TransientState(const TextBuffer& buffer);
    // Selection states that have come or gone since are left out.
    void restore(TextBuffer& buffer) const;
    bool operator==(const TransientState&) const = default;

    DependentTexts::List dependentTexts;
    std::vector<TextBufferSelection::SelectionState> selections;
};

constexpr char reloadCommand[] = "revert";

struct UndoActionGroup
{
    // The time of a group that nothing merges into.
    static constexpr int64_t longAgo = 0;

    // Whether it changed the text, and not only the selection.
    bool isModifying() const { return textBefore != textAfter; }
    // False when edits of the user's have been joined with the reload.
    bool isReload() const { return command.str() == reloadCommand; }
    void add(UndoAction action);
    // Takes in the group that was made after it.
    void append(UndoActionGroup&& later);

    TransientState before;
    Interned command;
    int64_t time;  // when it was made, in milliseconds
    int count = 1; // how often the command ran
    // The actions, in pieces: one long list would be copied into fresh memory each time that it outgrows its own.
    std::vector<std::vector<UndoAction>> actions = {};
    std::vector<DetachedLines> lines = {};
    std::optional<FileState> fileBefore = {}; // of a reload
    // What could be redone before a reload. Undoing that brings it back, unless there are later edits to redo: the
    // reload itself can be had again.
    std::vector<std::unique_ptr<UndoActionGroup>> redoableBefore = {};

    // The numbers that the history has given to the texts on its two sides, and to the group itself.
    int64_t textBefore = 0;
    int64_t textAfter = 0;
    int64_t number = 0;
};

bool isTyping(const_substring command);

// Whether the command, run that often at that time, belongs to the group; if so, the group's name and count take it in.
// Typing merges word by word, and any other command with its own repetitions.
bool canExtendGroup(UndoActionGroup& group, const_substring command, int count, NamePool& commandStrings, int64_t now);

// The command string of a "sequence" that runs the commands of these groups.
std::string sequenceCommand(std::span<const std::unique_ptr<UndoActionGroup>> groups);
