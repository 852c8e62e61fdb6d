// The file in which a user keeps a project's folders, settings and build systems, and may edit them by hand.
// Nothing here shows a dialog: a failure gives false, and its text for the user.
#pragma once

#include "ui/settings/value.h"

inline constexpr char project_extension[] = "corvane-project";
inline constexpr char project_type_name[] = "Corvane Text Project";

// The real_folder that the project's files are in.
std::string project_folder(const std::string& path);

[[nodiscard]] bool read_project_file(const std::string& path, value* project, std::string* complaint);

// Keeps the comments of the file that is there, and refuses to touch one that does not parse. A link gives way to a
// file of its own, since it may come from a stranger and lead anywhere.
[[nodiscard]] bool write_project_file(const std::string& path, const value_map& project, std::string* complaint);

// The entry "folders" of a project or a session, or else the one with its older name; null when there is neither.
const value* find_folders(const value_map& in);

// Makes the changes between two lists of folders, `before` and `after`, in those of a project that another program may
// have changed as well. All else stays as it is.
value with_changed_folders(value project, const value& before, const value& after);
