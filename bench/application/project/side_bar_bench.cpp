// What a large folder costs in the side bar: the time until it is complete, the longest stretch for which the main
// thread is busy meanwhile, and the memory. Needs a display, such as that of tools/with-desktop.

#include "application/window/side_bar.h"
#include "application/window/window_folders.h"
#include "bench/support/display.h"
#include "bench/support/sample_text.h"
#include "px/main_queue.h"
#include "tests/support/editor_fixture.h"

#include <benchmark/benchmark.h>

#include <malloc.h>
#include <set>

namespace
{

double heap_bytes()
{
    const struct mallinfo2 heap = mallinfo2();
    return double(heap.uordblks + heap.hblkhd);
}

// Asks for a turn of the main loop every millisecond, and notes the longest wait for one.
class stall_meter
{
public:
    stall_meter() { beat(); }
    double longest_ms() const { return *longest; }

private:
    using clock = std::chrono::steady_clock;

    void beat()
    {
        px_set_timeout(
            [this, record = std::weak_ptr(longest), asked = clock::now()] {
                if (record.expired())
                    return;
                *longest = std::max(*longest, std::chrono::duration<double, std::milli>(clock::now() - asked).count());
                beat();
            },
            1);
    }

    const std::shared_ptr<double> longest = std::make_shared<double>(0);
};

// An iteration adds the folder, which is expanded, and waits until its scan has ended.
void measure(benchmark::State& state, editor_fixture& f, const std::string& path)
{
    window_folders& folders = f.editor->folders();
    double bytes = 0, longest_ms = 0;
    int rows = 0;
    for (auto _ : state)
    {
        state.PauseTiming();
        folders.close_folder_list();
        drain_main_queue();
        const double before = heap_bytes();
        state.ResumeTiming();

        const stall_meter stalls;
        folders.add_folder(path, true);
        // The scan holds the list until it has ended.
        if (!run_until([&] { return folders.list()->ref_count() == 1; }, std::chrono::minutes(5)))
            return state.SkipWithError("the folder is still being scanned");

        bytes = heap_bytes() - before;
        rows = f.editor->get_side_bar().rows().get_num_rows();
        longest_ms = std::max(longest_ms, stalls.longest_ms());
    }
    state.counters["rows"] = rows;
    state.counters["megabytes"] = bytes / 1e6;
    state.counters["bytes_per_row"] = bytes / rows;
    state.counters["longest_stall_ms"] = longest_ms;
}

void side_bar_made_tree(benchmark::State& state)
{
    if (!has_display(state))
        return;
    editor_fixture f;
    const auto count = size_t(state.range(0));
    std::set<std::string> written;
    for (const std::string& path : sample_paths(2 * count))
        if (written.size() < count && written.insert(path).second)
            f.files.write(path, "");
    measure(state, f, f.files.path());
}
BENCHMARK(side_bar_made_tree)->Arg(100'000)->Arg(200'000)->Iterations(3)->UseRealTime()->Unit(benchmark::kMillisecond);

// All of its files are rows in sight, and arrive as one listing.
void side_bar_flat_folder(benchmark::State& state)
{
    if (!has_display(state))
        return;
    editor_fixture f;
    for (int64_t i = 0; i < state.range(0); i++)
        f.files.write(std::to_string(i) + ".txt", "");
    measure(state, f, f.files.path());
}
BENCHMARK(side_bar_flat_folder)->Arg(100'000)->Iterations(3)->UseRealTime()->Unit(benchmark::kMillisecond);

void side_bar_system_headers(benchmark::State& state)
{
    if (!has_display(state))
        return;
    editor_fixture f;
    measure(state, f, "/usr/include");
}
BENCHMARK(side_bar_system_headers)->Iterations(3)->UseRealTime()->Unit(benchmark::kMillisecond);

} // namespace
