#pragma once

#include "ui/control/control.h"

class table_control;

// "move" {"by": "lines", "pages" or "characters", "forward": bool} and "move_to" {"to": "bof", "eof", ...}, as the key
// map has them for text.
void add_table_commands(table_control* table, command_list* commands);
