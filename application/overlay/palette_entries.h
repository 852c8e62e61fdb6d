// What the command palette offers, and how it runs it.
#pragma once

#include "application/overlay/command_loader.h"

class control;
class TextBufferView;

// The entries that depend on the window, such as those of its build system.
class command_palette_command_source
{
public:
    virtual void extract_command_palette_entries(std::vector<command_t>* out) = 0;

protected:
    ~command_palette_command_source() = default;
};

// Sorted by caption: the command lists, the window's own entries, the grammars, and the snippets for the view's caret.
// Left out is what does not apply where the root's focus is now. Source and view may be null.
std::vector<command_t> collect_palette_entries(control* root, command_palette_command_source* source,
                                               const TextBufferView* view);

// Appends "Build: Build", one entry for each named variant, and "Build: Cancel"; nothing unless the contents are a map.
void add_build_palette_entries(const value& build_system, bool is_of_project, std::vector<command_t>* out);

// Runs a command string as a key binding would.
void exec_command(const_substring command, control* root);
