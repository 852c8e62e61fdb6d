#pragma once

#include "base/substring.h"

#include <vector>

class command;
class control;

// The commands of that name along the root's focus chain, that of the innermost control first. The root may be null.
std::vector<command*> find_commands_using_input_focus(const_substring name, control* root);
