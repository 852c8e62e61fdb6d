#include <benchmark/benchmark.h>
#include <fcntl.h>
#include <spawn.h>
#include <sys/wait.h>
#include <unistd.h>

namespace
{

// From the start of the process to its end.
void answer_version(benchmark::State& state, const char* program)
{
    posix_spawn_file_actions_t quiet;
    posix_spawn_file_actions_init(&quiet);
    posix_spawn_file_actions_addopen(&quiet, STDOUT_FILENO, "/dev/null", O_WRONLY, 0);
    char* arguments[] = { const_cast<char*>(program), const_cast<char*>("--version"), nullptr };
    for (auto _ : state)
    {
        pid_t child = 0;
        int status = -1;
        if (posix_spawn(&child, program, &quiet, nullptr, arguments, environ) == 0)
            waitpid(child, &status, 0);
        if (status != 0)
            state.SkipWithError("the program failed");
    }
    posix_spawn_file_actions_destroy(&quiet);
}

} // namespace

BENCHMARK_CAPTURE(answer_version, corv, CORVANE_PROGRAMS_DIR "/corv")->UseRealTime()->Unit(benchmark::kMicrosecond);
BENCHMARK_CAPTURE(answer_version, bin_true, "/bin/true")->UseRealTime()->Unit(benchmark::kMicrosecond);
