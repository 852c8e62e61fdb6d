// A workspace lies among the files of its project, where a clean-up deletes it and another editor replaces it. So one
// with unsaved texts is also kept in the data folder, until its project is opened again. A project may have several
// copies, since several editors may have closed it.
#pragma once

#include "ui/settings/value.h"

// Names what is in a workspace.
std::string workspace_version(const_substring text);

// A failure is logged.
void keep_workspace_copy(const std::string& project_path, const std::string& version, const value& workspace);
void drop_workspace_copy(const std::string& project_path, const std::string& version);
bool has_workspace_copies(const std::string& project_path);
void drop_workspace_copies(const std::string& project_path);

// Adds the unsaved texts that the workspace lacks. An empty one becomes the newest copy as a whole.
void add_kept_texts(const std::string& project_path, value_map* workspace);
