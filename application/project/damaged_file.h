#pragma once

#include <string>

class value;

// Whether the documents of a window, as a session or a workspace has them, are where they are looked for. Otherwise a
// newer version or somebody by hand has written them, and their texts would be missing from the next session.
bool has_known_documents(const value& window);

// Renames a session or a workspace that is not to be overwritten, since it may still hold somebody's text: "x" becomes
// "x.damaged", or "x.damaged 2" and so on; another word may stand in place of "damaged". Either way *outcome is a
// sentence for the user.
bool set_file_aside(const std::string& path, const std::string& word, std::string* outcome);
