// The commands of the application as a whole. They are found when no control along the input focus has their name.
#pragma once

#include "ui/control/control.h"

class window_list;

void create_application_commands(window_list& windows, command_list* commands);

// Puts the packages folder in the place of "$packages".
std::string expand_packages_variable(const_substring text);
