#pragma once

#include "application/window/window_command.h"

// The window's commands for files, tabs, groups, panels and its own parts.
std::span<const window_command::row> core_window_commands();
