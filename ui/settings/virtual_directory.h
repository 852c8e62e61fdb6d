// The folder in which prompts start: that of the active document, whatever the process's working directory is.
// It is empty until it has been set, and belongs to the main thread.
#pragma once

#include "base/substring.h"

std::string get_virtual_current_directory();
void set_virtual_current_directory(const_substring dir);
