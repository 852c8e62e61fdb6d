// A workspace lies among the files of its project, where a clean-up deletes it and another editor replaces it. So one
// with unsaved texts is also kept in the data folder, until its project is opened again. A project may have several
// copies, since several editors may have closed it. One that the user cannot write among those files is kept here
// alone.
#pragma once

#include "ui/settings/value.h"

// Names what is in a workspace.
std::string workspace_version(const_substring text);

// A failure is logged.
void keep_workspace_copy(const std::string& project_path, const std::string& version, const value& workspace);
// For a project that has no place for it. The window has the texts of all former copies, which go.
[[nodiscard]] bool keep_only_workspace_copy(const std::string& project_path, const value& workspace,
                                            std::string* reason);
void drop_workspace_copy(const std::string& project_path, const std::string& version);
bool has_workspace_copies(const std::string& project_path);
void drop_workspace_copies(const std::string& project_path);

// The newest first. Those that cannot be used are only named: they may still hold somebody's text, and are to be set
// aside before the others are dropped.
std::vector<value_map> read_workspace_copies(const std::string& project_path, std::vector<std::string>* damaged);

// Whoever wrote the project may have put unsaved texts into its workspace, for any file. So one that no copy has, and
// that a save would write outside of the project's folder or to a hidden file, becomes an untitled document which names
// the file. The folders that the project lists do not count, since they are its writer's choice too. Nor does the one
// in which an untitled text would first be saved: that is the project's, unless the whole workspace is the user's own.
// In no other can a text be one that closes without a question.
void part_strange_texts_from_files(const std::string& project_path, const std::vector<value_map>& copies,
                                   value_map* workspace);

// In the settings of a tab whose untitled text may be a stranger's: the folder that it belongs in, as by real_folder.
inline constexpr char folder_of_strange_text[] = "folder_of_strange_text";
// The settings with which the first save of such a text begins in the project's folder, and asks if a link leads it to
// another one.
value_map settings_for_strange_text(const std::string& project_path);

// Adds the unsaved texts that the workspace lacks. An empty one becomes the newest copy as a whole.
void add_kept_texts(const std::vector<value_map>& copies, value_map* workspace);
