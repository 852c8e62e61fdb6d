// What one typed character costs in a list of 100,000 paths, all of which are scored again. A frame is 16 ms.
#include "bench/support/sample_text.h"
#include "ui/filter/filter_util.h"

#include <benchmark/benchmark.h>
#include <ctime>
#include <numeric>

namespace
{

constexpr size_t path_count = 100'000;
constexpr size_t arena_block_size = 1 << 20;

std::vector<filter_entry> make_entries(const std::vector<std::string>& paths, memory_arena* arena)
{
    std::vector<filter_entry> entries;
    for (const std::string& path : paths)
        entries.push_back(make_filter_entry(path, arena, true));
    return entries;
}

// As in a tree whose sources lie far down.
std::vector<std::string> deep_paths()
{
    std::vector<std::string> paths = sample_paths(path_count);
    for (size_t i = paths.size() - 1; i > 0; --i)
        paths[i].insert(0, paths[i / 50], 0, paths[i / 50].rfind('/') + 1);
    return paths;
}

void prepare_entries(benchmark::State& state)
{
    const std::vector<std::string> paths = sample_paths(path_count);
    for (auto _ : state)
    {
        memory_arena arena(arena_block_size);
        benchmark::DoNotOptimize(make_entries(paths, &arena));
    }
    state.SetItemsProcessed(state.iterations() * int64_t(path_count));
}
BENCHMARK(prepare_entries)->Unit(benchmark::kMillisecond);

// An iteration types the whole text. The counters tell the mean and the dearest of its characters.
void type_filter(benchmark::State& state, const std::vector<std::string>& paths, const_substring typed, unsigned flags)
{
    memory_arena arena(arena_block_size);
    const std::vector<filter_entry> entries = make_entries(paths, &arena);

    std::vector<double> ms(typed.size());
    size_t matches = 0;
    for (auto _ : state)
        for (size_t length = 1; length <= typed.size(); ++length)
        {
            std::clock_t start = std::clock();
            matches = size_t(std::ranges::count_if(entries, [&](const filter_entry& entry) {
                return fuzzy_match_string(typed.substr(0, length), entry.filter_text, entry.cost, flags) !=
                       no_fuzzy_match;
            }));
            ms[length - 1] += 1000.0 * double(std::clock() - start) / CLOCKS_PER_SEC / double(state.max_iterations);
        }

    state.counters["mean_key_ms"] = std::reduce(ms.begin(), ms.end()) / double(ms.size());
    state.counters["worst_key_ms"] = std::ranges::max(ms);
    state.counters["last_matches"] = double(matches);
    state.counters["path_bytes"] = double(arena.allocated_bytes() / 3 / path_count);
    state.SetItemsProcessed(state.iterations() * int64_t(typed.size() * path_count));
}

BENCHMARK_CAPTURE(type_filter, rare_letters, sample_paths(path_count), "makefile", 0)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(type_filter, folder_and_name, sample_paths(path_count), "src/int.cpp", 0)
    ->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(type_filter, common_letters, sample_paths(path_count), "testere", 0)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(type_filter, ignoring_case, sample_paths(path_count), "TestEre", match_case_insensitive)
    ->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(type_filter, deep_rare_letters, deep_paths(), "makefile", 0)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(type_filter, deep_common_letters, deep_paths(), "testere", 0)->Unit(benchmark::kMillisecond);

} // namespace
