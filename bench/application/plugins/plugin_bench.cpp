// What plugins cost: the commonest calls, and what the shipped ones add to the start and to a key. Needs a display,
// such as that of tools/with-desktop.

#include "bench/support/display.h"
#include "tests/support/plugin_fixture.h"

#include <benchmark/benchmark.h>

namespace
{

constexpr int calls_per_line = 20'000;

// Runs a line of Python, which must print no error.
void run(plugin_fixture& f, const std::string& line)
{
    if (const std::string printed = f.console(line); printed.find("Error") != std::string::npos)
        throw std::runtime_error(printed);
}

// The items are calls, each with its turn of a Python loop. Those of one line are one undo step.
void view_calls(benchmark::State& state, const std::string& call)
{
    if (!has_display(state))
        return;
    plugin_fixture f;
    std::string text;
    while (text.size() < 1'000'000)
        text += "some words in a line of text\n";
    f.open("a.txt", text);

    const std::string loop = "[" + call + " for i in range(" + std::to_string(calls_per_line) + ")]";
    for (auto _ : state)
        run(f, "edit = view.begin_edit(); results = " + loop + "; view.end_edit(edit)");
    state.SetItemsProcessed(int64_t(state.iterations()) * calls_per_line);
}
BENCHMARK_CAPTURE(view_calls, substr_of_a_point, "view.substr(i * 40)")->Iterations(10);
BENCHMARK_CAPTURE(view_calls, substr_of_a_region, "view.substr(corvane.Region(i * 40, i * 40 + 20))")->Iterations(10);
BENCHMARK_CAPTURE(view_calls, insert, "view.insert(edit, i * 40, 'x')")->Iterations(10);

// Loads them from their bytecode, as a start does, and makes their commands for a window and a view. The modules of the
// standard library that they import are read only the first time, before the clock runs.
void load_shipped_plugins(benchmark::State& state)
{
    if (!has_display(state))
        return;
    plugin_fixture f;
    f.open("a.txt");
    run(f, "import corvane_plugin as host, glob, py_compile");
    run(f, "paths = sorted(glob.glob(" + testing::PrintToString(f.services.folder.path()) + " + '/Default/*.py'))");
    run(f, "done = [py_compile.compile(p, invalidation_mode=py_compile.PycInvalidationMode.CHECKED_HASH) "
           "for p in paths]");
    for (auto _ : state)
        run(f, "done = [host.reload_plugin(p) for p in paths], host.create_window_commands(window), "
               "host.create_text_commands(view)");
}
BENCHMARK(load_shipped_plugins)->Iterations(50)->Unit(benchmark::kMillisecond);

// A letter and its backspace, without frames. The difference between the two runs is what plugins add to two keys.
template <class Fixture>
void two_keys(benchmark::State& state)
{
    if (!has_display(state))
        return;
    Fixture f;
    f.open("a.txt");
    for (auto _ : state)
    {
        f.shown.type("x");
        f.shown.key("backspace");
    }
}
BENCHMARK_TEMPLATE(two_keys, editor_fixture)->Iterations(2000)->Unit(benchmark::kMicrosecond);
BENCHMARK_TEMPLATE(two_keys, plugin_fixture)->Iterations(2000)->Unit(benchmark::kMicrosecond);

} // namespace
