#pragma once

#include "ui/control/control.h"

class zuradev_text_control;

// Adds "drag_select", "context_menu" and "paste_selection_clipboard", which the mouse bindings run with the press as
// their argument "event". No macro records them.
void add_mouse_commands(zuradev_text_control& control, command_list* commands);
