#pragma once

#include "base/file.h"
#include "tests/support/main_loop.h"
#include "tests/support/temp_dir.h"

#include <gtest/gtest.h>
#include <spawn.h>
#include <sys/wait.h>

#include <optional>

// Another program, which is killed if it outlasts the test.
class process
{
public:
    // The command is words for a shell.
    explicit process(const std::string& words)
    {
        const std::string command = "exec " + words + " >'" + output_path + "' 2>&1";
        const char* argv[] = { "sh", "-c", command.c_str(), nullptr };
        if (posix_spawnp(&pid, "sh", nullptr, nullptr, const_cast<char**>(argv), environ) != 0)
            throw std::runtime_error("no shell");
    }
    process(const process&) = delete;
    ~process()
    {
        if (!is_running())
            return;
        send(SIGKILL);
        waitpid(pid, nullptr, 0);
    }

    void send(int signal) const { kill(pid, signal); }

    bool is_running()
    {
        if (int how = 0; !status && waitpid(pid, &how, WNOHANG) == pid)
            status = WIFEXITED(how) ? WEXITSTATUS(how) : -1;
        return !status;
    }

    std::optional<int> exit_status()
    {
        return run_until([&] { return !is_running(); }, std::chrono::seconds(60)) ? status : std::nullopt;
    }

    // Standard output and standard error so far.
    std::string output() const
    {
        std::string text;
        return read_file(output_path.c_str(), &text, max_settings_file_size) ? text : "";
    }

    // Waits for exactly these further lines.
    testing::AssertionResult says(const std::string& lines)
    {
        expected += lines;
        (void)run_until([&] { return output().size() >= expected.size(); });
        return output().starts_with(expected) ? testing::AssertionSuccess() : testing::AssertionFailure() << output();
    }

private:
    const temp_dir dir;
    const std::string output_path = dir / "output";
    std::string expected;
    pid_t pid = 0;
    std::optional<int> status;
};
