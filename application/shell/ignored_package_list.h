#pragma once

#include "base/wildcard.h"

class settings;

// The packages that the catalogue leaves out. The setting that names them can only be read after the first scan, so
// that scan goes by a copy of the last run's list in "Ignored Packages.cache".
class ignored_package_list
{
public:
    explicit ignored_package_list(std::string packages_path) : packages_path(std::move(packages_path)) {}

    void read_cache();

    // Takes the setting "ignored_packages" at that time, in seconds. True when the catalogue is to get the new filter.
    [[nodiscard]] bool update(const settings& preferences, double now);

    // Excludes their folders, but no deeper folder of the same name.
    include_exclude_filter folder_filter() const;

private:
    std::string cache_path() const { return packages_path + "/Default/Ignored Packages.cache"; }
    bool is_looping(double now);

    const std::string packages_path;
    std::vector<std::string> names;
    double last_change_time = 0;
    int quick_changes = 0;
};
