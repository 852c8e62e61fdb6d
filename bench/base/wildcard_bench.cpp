#include "base/path.h"
#include "base/wildcard.h"
#include "bench/support/sample_text.h"

#include <benchmark/benchmark.h>

namespace
{

// One test is one path against the whole filter.
void filter_paths(benchmark::State& state, std::vector<const char*> exclusions)
{
    include_exclude_filter filter;
    for (const char* pattern : exclusions)
        filter.exclude.push_back(parse_pattern(pattern));
    const std::vector<std::string> paths = sample_paths(100'000);
    std::vector<decomposed_path> entries;
    for (const std::string& path : paths)
        entries.push_back(decompose(path));

    for (auto _ : state)
        for (const decomposed_path& entry : entries)
            benchmark::DoNotOptimize(wildcard_imatch(filter, entry.leaf, entry.branch));
    state.SetItemsProcessed(state.iterations() * int64_t(paths.size()));
}

} // namespace

BENCHMARK_CAPTURE(filter_paths, ten_names_and_endings,
                  { "*.pyc", "*.pyo", "*.exe", "*.obj", "*.o", "*.a", "*.so", "*.class", ".DS_Store", "*.sw?" })
    ->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(filter_paths, one_path_pattern, { "include/the" })->Unit(benchmark::kMillisecond);
