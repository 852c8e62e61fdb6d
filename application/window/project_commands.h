#pragma once

#include "application/window/window_command.h"

// The commands of a window's folders and of its project.
std::span<const window_command::row> project_window_commands();
