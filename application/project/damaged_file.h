#pragma once

#include <string>

// Renames a session or a workspace that cannot be used, since it may still hold somebody's text: "x" becomes
// "x.damaged", or "x.damaged 2" and so on. Either way *outcome is a sentence for the user.
bool set_damaged_file_aside(const std::string& path, std::string* outcome);
