// Installs the shipped archives, and those in "Installed Packages", into the user's packages folder.
#pragma once

#include <string>

// Whether the archives differ from those that were installed last, or a folder that they need has gone. Cheap enough
// for every start.
bool should_run_package_setup(const std::string& source_dir, const std::string& data_dir);

// Has "PackageSetup.py" do the work, so Python must be running. The output is what it printed. After a failure, such as
// a damaged archive, the other archives are installed all the same.
[[nodiscard]] bool run_package_setup(const std::string& source_dir, const std::string& data_dir, std::string* output);
