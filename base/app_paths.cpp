#include "base/app_paths.h"

#include "base/file.h"
#include "base/path.h"
#include "base/private_file.h"

#include <filesystem>
#include <pwd.h>

namespace
{

// Never destroyed: threads still read them while the process ends.
std::string& g_executable_fname = *new std::string;
std::string& g_executable_path = *new std::string;
std::string& g_data_path = *new std::string;
std::string& g_packages_path = *new std::string;
std::string& g_settings_path = *new std::string;
bool g_is_development = false;

std::string home_folder()
{
    if (const char* home = std::getenv("HOME"); home && *home)
        return home;
    const passwd* user = getpwuid(getuid());
    return user && user->pw_dir ? user->pw_dir : "";
}

std::string find_data_path(const std::string& app_name)
{
    std::string path = g_executable_path + "/Data";
    if (!directory_exists(path.c_str()))
        path = application_data_path((g_is_development ? app_name + " Development" : app_name).c_str());

    std::error_code missing;
    const std::string resolved = std::filesystem::canonical(path, missing);
    return missing ? path : resolved;
}

} // namespace

bool init_paths(int argc, char** argv, const char* app_name)
{
    g_executable_fname = executable_fname(argc, argv);
    const const_substring folder = branch_path(g_executable_fname);
    g_executable_path = folder.str();
    g_is_development = folder.find("build/x64") || folder.find("build/x32");

    g_data_path = find_data_path(app_name);
    if (g_data_path.empty())
    {
        std::fprintf(stderr, "Unable to find a home folder for the data of %s: set HOME\n", app_name);
        return false;
    }
    g_packages_path = g_is_development ? CORVANE_DEVELOPMENT_PACKAGES : g_data_path + "/Packages";
    g_settings_path = g_data_path + "/Settings";

    // Unsaved texts lie there.
    create_private_dir(g_data_path.c_str());
    for (const std::string& path : { g_settings_path, g_data_path + "/Installed Packages" })
        create_dir(path.c_str());
    return true;
}

const std::string& get_executable_fname()
{
    return g_executable_fname;
}

const std::string& get_executable_path()
{
    return g_executable_path;
}

const std::string& get_data_path()
{
    return g_data_path;
}

const std::string& get_packages_path()
{
    return g_packages_path;
}

const std::string& get_settings_path()
{
    return g_settings_path;
}

bool is_development_mode()
{
    return g_is_development;
}

std::string executable_fname(int argc, char** argv)
{
    std::error_code unknown;
    const std::string own_file = std::filesystem::read_symlink("/proc/self/exe", unknown);
    if (!unknown)
        return own_file;
    return argc >= 1 ? argv[0] : "";
}

std::string application_data_path(const char* name)
{
    const std::string home = home_folder();
    if (home.empty())
        return {};

    const std::filesystem::path folder = std::filesystem::path(home) / ".config";
    std::error_code ignored;
    create_directories(folder, ignored);
    return folder / name;
}
