// Macros: lists of commands, each a map {"command": name, "args": arguments}, that are played on a text control.
// A recording is read from the undo history when it ends, so it holds only what has left a labelled group there.
#pragma once

#include "base/ref_counted.h"
#include "ui/settings/value.h"

class TextBufferView;
class zuradev_text_control;

// The last recording that held any command, for all documents.
extern std::vector<value> g_macro;

value macro_step(const_substring name, value args);

void start_record_macro(const SP<TextBufferView>& view);
void stop_record_macro(const SP<TextBufferView>& view);

// Whether g_macro can be played there, which it cannot during a recording.
bool hasMacro(const SP<TextBufferView>& view);

// Passes over commands that are unknown or disabled. When macros nest too deeply, all that are playing stop.
void runMacro(zuradev_text_control* control, std::vector<value> commands);
void runLastMacro(zuradev_text_control* control);

// Play a macro file, and write g_macro into one. The paths are real ones; both tell what went wrong.
void run_macro(const std::string& path, zuradev_text_control* control);
void save_macro(const std::string& path);
