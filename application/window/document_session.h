// The documents in a window's session: "groups" lists the sheets of each group, which refer to "buffers" by index.
#pragma once

#include "application/window/edit_window.h"

void write_documents(const edit_window& source, edit_window::session_data what, value_map* out);

// Adds the sheets to the groups, whose layout has been restored. The buffers are read in the background, those on
// display first. Of a session that has another number of groups than the window, only the unsaved texts come back.
void read_documents(edit_window& target, const value_map& in);
