#pragma once

#include "ui/settings/value.h"

// What counts of a workspace that none of the user's editors has written: groups, tabs, carets, scroll positions and
// unsaved texts, with the encodings and line endings that they are saved in. Nothing else that it says of the texts'
// files is believed, so a save over one of these asks. A text becomes an untitled document which names its file, unless
// that exists in the project's folder and is not hidden. The folders that the project lists do not count, since they
// are its writer's choice too. A text that is also among the user's own is taken from there.
value_map list_of_tabs(const value& workspace, const std::string& project_path, const value_array& own_texts);
