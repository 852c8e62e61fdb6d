// Where the program is and where the user's data lives. No path ends in "/".
#pragma once

#include <string>

// Decides all paths and creates the data directory with "Settings" and "Installed Packages". Called once, before any
// other thread starts; until then every path is empty. False, after a line on standard error, without a home folder.
[[nodiscard]] bool init_paths(int argc, char** argv, const char* app_name);

const std::string& get_executable_fname();
const std::string& get_executable_path(); // the folder of that file
// "Data" beside the executable when there is one, else application_data_path.
const std::string& get_data_path();
const std::string& get_packages_path();
const std::string& get_settings_path();

// A program built below "build/x64" or "build/x32" has its own data directory and uses the source tree's packages.
bool is_development_mode();

// The running program's own file; argv[0] where the system does not tell.
std::string executable_fname(int argc, char** argv);
// The path of ".config/NAME" in the home folder. Creates ".config" when it is missing. Empty without a home folder.
std::string application_data_path(const char* name);
