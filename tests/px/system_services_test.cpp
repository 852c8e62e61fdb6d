#include "px/system_services.h"

#include "base/file.h"
#include "px/dialogs.h"
#include "px/main_queue.h"
#include "tests/support/log_capture.h"
#include "tests/support/main_loop.h"
#include "tests/support/temp_dir.h"

#include <gmock/gmock.h>

#include <filesystem>

using testing::StartsWith;

namespace
{
// The only programs to be found are those that a test installs.
struct SystemServices : testing::Test
{
    SystemServices() { setenv("PATH", dir.make_dir("bin").c_str(), true); }
    ~SystemServices() override
    {
        setenv("PATH", path_before.c_str(), true);
        set_current_directory(folder_before.c_str());
    }

    std::string install(const std::string& name, const std::string& script)
    {
        const std::string path = dir.write("bin/" + name, "#!/bin/sh\n" + script + '\n');
        std::filesystem::permissions(path, std::filesystem::perms::owner_all);
        return path;
    }

    temp_dir dir;
    const std::string path_before = getenv("PATH");
    const std::string folder_before = get_current_directory();
};
} // namespace

TEST_F(SystemServices, TheAdministratorCopiesWhileNoWorkRuns)
{
    install("pkexec", R"([ "$1" = --disable-internal-agent ] && shift && cd / && /bin/sleep 0.1 && exec "$@")");
    dir.write("-n $(source)", "text");
    set_current_directory(dir.path().c_str());
    bool has_run = false;
    px_set_timeout([&] { has_run = true; }, 0);

    ASSERT_TRUE(px_administrator_copy_file("-n $(source)", "the copy"));
    EXPECT_EQ(dir.read("the copy"), "text");
    EXPECT_FALSE(has_run);
    EXPECT_TRUE(run_until([&] { return has_run; }));
}

TEST_F(SystemServices, TheAdministratorFollowsNoLinkThatSomebodyHasPutThere)
{
    install("pkexec", R"(/bin/ln -sf other "${0%/bin/*}/file"; shift; exec "$@" 2>/dev/null)");
    const std::string file = dir.write("file", "old");
    dir.write("other", "secret");
    EXPECT_FALSE(px_administrator_copy_file(dir.write("new", "text").c_str(), file.c_str()));
    EXPECT_EQ(dir.read("other"), "secret");
}

TEST_F(SystemServices, ACopyThatDidNotEndWellIsAFailure)
{
    const struct
    {
        const char* pkexec;
        const char* logged;
    } cases[] = {
        { nullptr, "Error Creating Initial Authorization: " },
        { "exit 126", "Copy Rights Unsuccessful: 126\n" },
        { "exit 1", "Error: 1\n" },
        { "kill -KILL $$", "Error: 137\n" },
    };
    for (auto& c : cases)
    {
        if (c.pkexec)
            install("pkexec", c.pkexec);
        const log_capture log;
        EXPECT_FALSE(px_administrator_copy_file("/from", "/to"));
        EXPECT_THAT(log.text(), StartsWith(c.logged));
    }
}

TEST_F(SystemServices, StartsAProgramWithoutAShell)
{
    px_exec(install("a b;c", "echo $# >\"$0.ran\"").c_str());
    ASSERT_TRUE(run_until([&] { return file_size((dir / "bin/a b;c.ran").c_str()) > 0; }));
    EXPECT_EQ(dir.read("bin/a b;c.ran"), "0\n");

    const log_capture log;
    px_exec((dir / "missing").c_str());
    EXPECT_THAT(log.text(), StartsWith("Unable to start " + dir / "missing" + ": "));
}

TEST(Alerts, GoToTheLogWithoutADisplay)
{
    log_capture log;
    px_show_error(nullptr, "Unable to save");
    EXPECT_EQ(log.text(), "Unable to save\n");
}
