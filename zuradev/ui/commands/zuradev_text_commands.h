// The built-in commands of a text control, by subject. Each table lies in the file of its name, and
// zuradev_text_control::create_commands joins them.
#pragma once

#include "zuradev/ui/commands/command_row.h"

extern const command_table typing_commands;     // typing, deleting, indenting, snippets
extern const command_table motion_commands;     // moving carets, selecting, scrolling
extern const command_table undo_commands;       // undo, redo, repeat, gluing
extern const command_table clipboard_commands;  // cut, copy, paste
extern const command_table macro_commands;      // recording and playing
extern const command_table completion_commands; // the popup, and completing by Tab
extern const command_table bookmark_commands;
extern const command_table spelling_commands;
extern const command_table document_commands; // settings, file type, line ending, reloading
