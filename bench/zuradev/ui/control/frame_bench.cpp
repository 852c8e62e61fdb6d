// What a key and a scroll step cost with their frames, in a window of 1920 x 1080 with C++ and the minimap. Run it
// through tools/with-desktop, and read the processor time: the real time includes waiting for the next frame.

#include "bench/support/display.h"
#include "bench/support/sample_text.h"
#include "tests/support/minimap_fixture.h"
#include "zuradev/core/wide_string.h"

#include <benchmark/benchmark.h>

namespace
{

constexpr size_t kilobyte = 1 << 10, megabyte = 1 << 20;
constexpr int keys_per_word = 8;

// Runs the steps with the caret behind the last word of a document of that size.
void with_frames(benchmark::State& state, size_t bytes, void (*step)(minimap_fixture&, int))
{
    if (!has_display(state))
        return;

    minimap_fixture f("", "{'syntax': 'Packages/C++/C++.tmLanguage'}", { "C++" }, { 1920, 1080 });
    f.buffer->insertCharacters(0, fromUtf8(sample_cpp(bytes)) + L"int value", true);
    f.shown.run("move_to {'to': 'eof'}");
    // The first frames lay the text out and make the glyphs.
    for (int i = 0; i < 2; i++)
    {
        f.shown.type("x");
        f.shown.paint();
    }

    for (int i = 0; auto _ : state)
    {
        step(f, i++);
        f.shown.paint();
    }
}

void type_or_delete(minimap_fixture& f, int i)
{
    if (i / keys_per_word % 2 == 0)
        f.shown.type("x");
    else
        f.shown.key("backspace");
}

void scroll_up(minimap_fixture& f, int)
{
    f.shown.scroll({ 500, 500 }, { 0, -1 });
}

// What the desktop and the waiting take by themselves.
void do_nothing(minimap_fixture&, int) {}

void in_processor_time(benchmark::internal::Benchmark* run)
{
    run->Iterations(200)->Unit(benchmark::kMillisecond)->MeasureProcessCPUTime();
}

BENCHMARK_CAPTURE(with_frames, nothing, 4 * kilobyte, do_nothing)->Apply(in_processor_time);
BENCHMARK_CAPTURE(with_frames, key_in_small_file, 4 * kilobyte, type_or_delete)->Apply(in_processor_time);
BENCHMARK_CAPTURE(with_frames, key_at_end_of_20_mb, 20 * megabyte, type_or_delete)->Apply(in_processor_time);
BENCHMARK_CAPTURE(with_frames, scroll_step_in_20_mb, 20 * megabyte, scroll_up)->Apply(in_processor_time);

} // namespace
