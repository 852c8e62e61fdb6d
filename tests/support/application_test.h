// For tests of the whole application in the test's own process: the real start-up, with the shipped packages, in a
// fresh home folder, and with scripted dialogs. Their program is add_application_tests(...).
//
// The application starts once in a process, so run these tests through ctest, or one at a time.
#pragma once

#include "application/shell/window_list.h"
#include "base/command_line.h"
#include "tests/support/editor_fixture.h"
#include "tests/support/log_capture.h"

class app_loader;

class application_test : public desktop_test
{
protected:
    application_test();
    ~application_test() override;
    void TearDown() override;

    // Both take a path in the data directory, such as "Packages/User/x" or "Settings/x". In the text ' stands for ".
    std::string data_path(const std::string& name) const;
    void write_data(const std::string& name, std::string text) const;
    void prefer(const std::string& map) const { write_data("Packages/User/Preferences.corvane-settings", map); }

    // Returns when the windows are there and have read their documents. The arguments are those of `arguments`.
    void start();

    window_list& windows() const { return *g_window_list; }
    // The window that had the focus last.
    edit_window& editor() const { return *edit_window::of(windows().get_last_window()); }

    // Runs a command string, with ' for ", as a menu of that window would, and waits for what it has set going.
    void run(std::string command);
    void finish_work() const;

    // The tabs of all windows, in the order of their making, as by describe_tabs and with " / " between them.
    std::string tabs() const;

    const temp_dir home;
    command_line arguments;
    scripted_dialogs dialogs;
    const log_capture log;

private:
    std::unique_ptr<app_loader> loader;
};
