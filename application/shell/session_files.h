// The files in which the windows and their unsaved texts wait for the next run.
#pragma once

#include "ui/settings/value.h"

#include <functional>

class px_file_system;

// The files of the last quit; of the last auto save, which a quit deletes; and of the auto save that is being written.
std::string get_session_path();
std::string get_auto_save_path();
std::string get_auto_save_tmp_path();

// False in a second editor on the same data directory.
bool may_use_session_files();

struct saved_session
{
    value contents;        // null when the file is missing or unusable
    std::string complaint; // for the user, about one that is not usable as a whole
};

// Reads a file of any size in the background. What is not usable of it may still be somebody's text, so it is then kept
// under another name, where the next session does not overwrite it.
void read_session_file(px_file_system* fs, const std::string& path, std::function<void(saved_session)> on_read);

// All log a failure, give its reason, and leave the old file whole.
[[nodiscard]] bool write_session_file(const std::string& path, const value& session, std::string* reason);
[[nodiscard]] bool move_session_file(const std::string& from, const std::string& to, std::string* reason);
[[nodiscard]] bool write_auto_save(const value& session, std::string* reason);
