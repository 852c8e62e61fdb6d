// The data folder has a copy of each workspace that the user's editors have written. It tells the user's own from a
// stranger's, wherever the project has been moved. And it keeps the unsaved texts when a clean-up deletes the workspace
// among the files of the project, or another editor replaces it; so a project may have several copies. One that the
// user cannot write among those files is kept here alone.
#pragma once

#include "ui/settings/value.h"

// A short name for the text of a workspace, which no other text has.
std::string workspace_version(const_substring text);

// Reads a workspace of any length if it may be the user's own, and otherwise only one that is no burden.
[[nodiscard]] bool read_workspace_file(const std::string& path, std::string* text);
bool is_own_workspace(const std::string& version);

[[nodiscard]] bool keep_workspace_copy(const std::string& project_path, const_substring text, std::string* reason);
// Deletes the project's copies whose versions stand in `versions`, and not in `kept`.
void drop_workspace_copies(const std::string& project_path, const std::string& versions, const std::string& kept);

struct workspace_copies
{
    value_map newest;
    value_array texts;                // the unsaved ones of all copies
    std::string versions;             // each after a blank
    std::vector<std::string> damaged; // files that cannot be used, but may still hold somebody's text
};

workspace_copies read_workspace_copies(const std::string& project_path);

// The element with the same file and contents as the text; null when there is none.
const value* find_text(const value_array& texts, const value& text);
// Adds those that the workspace lacks. They get tabs when it is opened.
void add_missing_texts(const value_array& texts, value_map* workspace);
