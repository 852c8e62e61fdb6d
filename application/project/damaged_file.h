#pragma once

#include <string>

// Renames a session or a workspace that is not to be overwritten, since it may still hold somebody's text: "x" becomes
// "x.damaged", or "x.damaged 2" and so on; another word may stand in place of "damaged". Either way *outcome is a
// sentence for the user.
bool set_file_aside(const std::string& path, const std::string& word, std::string* outcome);
