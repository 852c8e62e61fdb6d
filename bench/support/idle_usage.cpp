#include "bench/support/idle_usage.h"

#include "base/thread.h"
#include "px/gtk/run_loop.h"
#include "px/main_queue.h"

#include <glib.h>
#include <sys/resource.h>

#include <thread>

namespace
{

struct usage
{
    double cpu_ms;
    long wake_ups;
};

usage usage_of_other_threads()
{
    const auto read = [](clockid_t clock, int who) {
        timespec time{};
        rusage counts{};
        getrusage(who, &counts);
        clock_gettime(clock, &time);
        return usage{ double(time.tv_sec) * 1e3 + double(time.tv_nsec) / 1e6, counts.ru_nvcsw };
    };
    const usage own = read(CLOCK_THREAD_CPUTIME_ID, RUSAGE_THREAD), all = read(CLOCK_PROCESS_CPUTIME_ID, RUSAGE_SELF);
    return { all.cpu_ms - own.cpu_ms, all.wake_ups - own.wake_ups };
}

} // namespace

// Timed by another thread, since a timer in the loop would itself be all that there is to measure.
void measure_ten_idle_seconds(benchmark::State& state)
{
    nested_loop loop;
    const std::jthread timekeeper([&] {
        sleep_in_ms(3000);                   // until the pixel buffer has been given back
        g_thread_pool_stop_unused_threads(); // left by GTK's start-up, they would end in the middle of the wait
        sleep_in_ms(500);
        const usage before = usage_of_other_threads();
        sleep_in_ms(10000);
        const usage after = usage_of_other_threads();
        px_set_timeout(
            [&, before, after] {
                state.counters["idle_cpu_ms"] = after.cpu_ms - before.cpu_ms;
                state.counters["wake_ups"] = double(after.wake_ups - before.wake_ups);
                loop.stop();
            },
            0);
    });
    for (auto _ : state)
        loop.run();
}
