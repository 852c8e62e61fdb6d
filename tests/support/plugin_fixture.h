// For the tests of what plugins can do. Most are plugins themselves, as plugin_testing.py describes:
//
//     const plugin_tests window_tests("application/plugins/window_test.py");
//
// Their program is  add_tests(... DESKTOP ... LIBRARIES plugin_fixture).
#pragma once

#include "base/log.h"
#include "tests/support/editor_fixture.h"

#include <mutex>

// What the console would show.
class console_output : private log_listener
{
public:
    console_output() { register_log_listener(this); }
    ~console_output() override { deregister_log_listener(this); }

    // What has been printed since the last call.
    std::string printed();

private:
    void on_message_logged(log_header header, const char* text) override;

    std::mutex lock;
    std::string unread;
};

// An editor window with Python, in which the plugins of the shipped packages are loaded.
class plugin_fixture : public console_output, public editor_fixture
{
public:
    // The files, by their paths below the packages folder, are there before the plugins start.
    explicit plugin_fixture(const std::vector<std::string>& shipped = {},
                            const std::map<std::string, std::string>& package_files = {});

    // Runs a line as the console does, and answers printed().
    std::string console(const std::string& line);
};

// Makes a test of each function "test_..." in a file below tests/. Each runs in a plugin_fixture of its own, with these
// further packages, and with the file as a plugin of "User".
struct plugin_tests
{
    explicit plugin_tests(const std::string& file, const std::vector<std::string>& shipped = {});
};
