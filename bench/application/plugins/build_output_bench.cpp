// How long the window stalls while a build prints 100 MB, and when the next build empties the panel. Needs a display,
// such as that of tools/with-desktop.

#include "application/panel/output_panel.h"
#include "bench/support/display.h"
#include "px/main_queue.h"
#include "tests/support/main_loop.h"
#include "tests/support/plugin_fixture.h"
#include "ui/model/command.h"
#include "zuradev/ui/text/buffer/text_buffer.h"
#include "zuradev/ui/text/view/text_buffer_view.h"

#include <benchmark/benchmark.h>

#include <ctime>

namespace
{

double processor_ms()
{
    timespec now;
    clock_gettime(CLOCK_THREAD_CPUTIME_ID, &now);
    return 1e3 * double(now.tv_sec) + 1e-6 * double(now.tv_nsec);
}

bool has_ended(const TextBuffer& output)
{
    return output.substr({ std::max<int64_t>(output.size() - 4, 0), output.size() }) == L" s]\n";
}

// The most of the main thread's time that passes between two runs of a work item that is always due.
double longest_stall_ms(edit_window& editor, const std::string& command_line)
{
    double last = processor_ms(), longest = 0;
    bool ended = false;
    const std::function<void()> tick = [&] {
        const double now = processor_ms();
        longest = std::max(longest, now - std::exchange(last, now));
        ended = has_ended(*editor.get_output_panel("exec")->get_view()->buffer());
        if (!ended)
            px_set_timeout(tick, 1);
    };
    editor.find_command("exec")->run(value_map{ { "cmd", command_line } });
    tick();
    if (!run_until([&] { return ended; }, std::chrono::minutes(10)))
        throw std::runtime_error("the build has not ended");
    return longest;
}

void build_output(benchmark::State& state, const std::string& source)
{
    if (!has_display(state))
        return;

    plugin_fixture f;
    state.counters["first_build_ms"] = longest_stall_ms(*f.editor, "true");
    for (auto _ : state)
        state.counters["printing_ms"] = longest_stall_ms(*f.editor, source + " | head -c 100000000");
    state.counters["next_build_ms"] = longest_stall_ms(*f.editor, "true");
}

void once(benchmark::internal::Benchmark* run)
{
    run->Iterations(1)->Unit(benchmark::kMillisecond);
}

BENCHMARK_CAPTURE(build_output, warnings, "seq -f 'src/part.cpp:%.0f:7: warning: unused variable' 1e9")->Apply(once);
BENCHMARK_CAPTURE(build_output, short_lines, "yes")->Apply(once);
BENCHMARK_CAPTURE(build_output, any_bytes, "cat /dev/urandom")->Apply(once);

} // namespace
