#pragma once

#include "tests/support/temp_dir.h"
#include "ui/settings/catalogue.h"
#include "ui/settings/settings_loader.h"

#include <string_view>
#include <vector>

// A temporary packages folder with all that serves it in the running editor: a watched catalogue in package order, a
// settings loader, the notification manager, and the engine's file manager with "Packages/" mounted. One at a time.
//
//     package_fixture packages({ "C++", "Default" });
//     packages.write("User/C++.corvane-settings", "{}");
class package_fixture
{
public:
    // Holds "Default" and "User", and copies of these of the project's packages, as built. It is scanned already.
    explicit package_fixture(const std::vector<std::string>& shipped = {});
    ~package_fixture();

    // The names of all the project's packages.
    static std::vector<std::string> all_shipped();

    // Both change the disk and rescan: when they return, listeners have been told and their reloads are done.
    // write answers the full path; remove also takes a folder with all that is in it.
    std::string write(std::string_view name, std::string_view contents);
    void remove(std::string_view name);
    // Brings the catalogue in step after changes made through folder, without waiting for the directory watch.
    void rescan();

    px_file_system* file_system() const;
    catalogue* packages() const { return packages_.get(); }
    settings_loader* loader() const { return loader_.get(); }

    // The texts of the error dialogs that the user would have seen by now.
    const std::vector<std::string>& shown_errors();

    const temp_dir folder;

private:
    std::vector<std::string> shown_errors_;
    SP<catalogue> packages_;
    std::unique_ptr<settings_loader> loader_;
};
