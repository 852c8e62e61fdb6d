#include "tests/support/package_fixture.h"

#include "tests/support/main_loop.h"
#include "tests/support/source_tree.h"
#include "zuradev/core/notification_manager.h"
#include "zuradev/ui/text/files/catalogue_file_system.h"

#include <filesystem>

namespace fs = std::filesystem;

namespace
{

int compare_test_packages(const_substring a, const_substring b)
{
    const auto rank = [](const_substring name) { return name == "Default" ? 0 : name == "User" ? 2 : 1; };
    return rank(a) != rank(b) ? rank(a) - rank(b) : default_file_compare(a, b);
}

} // namespace

package_fixture::package_fixture(const std::vector<std::string>& shipped)
{
    folder.make_dir("Default");
    folder.make_dir("User");
    for (const std::string& name : shipped)
    {
        fs::copy(source_tree_path("packages/" + name), folder / name, fs::copy_options::recursive);
        if (fs::exists(built_package_path(name)))
            fs::copy(built_package_path(name), folder / name, fs::copy_options::recursive);
    }

    packages_ = new catalogue(file_system(), folder.path(), {}, {}, {}, compare_test_packages, nullptr, 0);
    drain_main_queue();
    loader_ = std::make_unique<settings_loader>(file_system(), packages());

    const auto record = [this](const std::string& text) { shown_errors_.push_back(text); };
    NotificationManager::startup(std::make_unique<NotificationManager>(record));
    zevur::FileManager::startup(std::make_unique<zevur::FileManagerImpl>());
    zevur::FileManager::instance()->addFileSystem(catalogue_file_system::prefix,
                                                  std::make_unique<catalogue_file_system>(packages_));
}

package_fixture::~package_fixture()
{
    drain_main_queue();
    zevur::FileManager::shutdown();
    NotificationManager::shutdown();
}

std::vector<std::string> package_fixture::all_shipped()
{
    std::vector<std::string> names;
    for (const fs::directory_entry& entry : fs::directory_iterator(source_tree_path("packages")))
        if (entry.is_directory())
            names.push_back(entry.path().filename());
    return names;
}

std::string package_fixture::write(std::string_view name, std::string_view contents)
{
    // Two writes within one tick of the kernel's clock get the same stamp, but the file must be newer than it was, and
    // than the cache beside it. What is missing gives the earliest time.
    std::error_code missing;
    const fs::file_time_type before =
        std::max(fs::last_write_time(folder / name, missing), fs::last_write_time(folder / name + ".cache", missing));
    const std::string path = folder.write(name, contents);
    if (fs::last_write_time(path) <= before)
        fs::last_write_time(path, before + std::chrono::microseconds(1));
    rescan();
    return path;
}

void package_fixture::remove(std::string_view name)
{
    fs::remove_all(folder / name);
    rescan();
}

void package_fixture::rescan()
{
    packages_->refresh(nullptr);
    drain_main_queue();
}

px_file_system* package_fixture::file_system() const
{
    return start_main_loop();
}

const std::vector<std::string>& package_fixture::shown_errors()
{
    drain_main_queue();
    return shown_errors_;
}
