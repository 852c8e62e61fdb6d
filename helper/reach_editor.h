#pragma once

#include "base/editor_client.h"

// Connects to the running editor, and starts one first when there is none. False after a line on standard error.
// *started is the process id of the editor that an earlier call has started, or 0.
[[nodiscard]] bool reach_editor(editor_client* editor, bool background, pid_t* started);
