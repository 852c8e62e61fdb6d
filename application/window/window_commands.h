// The commands of an editor window, by subject. edit_window::create_commands joins the tables.
#pragma once

#include "ui/control/target_command.h"

class edit_window;

using window_command = target_command<edit_window>;
using window_command_table = std::span<const window_command::row>;

extern const window_command_table core_window_commands;    // files, tabs, groups, panels, parts of the window
extern const window_command_table search_window_commands;  // finding, replacing, their options, walking the results
extern const window_command_table project_window_commands; // folders and projects
extern const window_command_table build_window_commands;
extern const window_command_table overlay_window_commands;
