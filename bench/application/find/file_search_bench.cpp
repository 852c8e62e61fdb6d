// Find in files beside "grep -rn", on the system's headers and on a made tree of 100,000 files. The time of a search
// runs from its start to the last piece of its report, and includes the listing of the folders.

#include "application/find/file_search.h"
#include "base/clock.h"
#include "base/process_locale.h"
#include "bench/support/sample_text.h"
#include "tests/support/main_loop.h"
#include "tests/support/temp_dir.h"
#include "zuradev/core/wide_string.h"
#include "zuradev/ui/text/editing/find_replace.h"

#include <benchmark/benchmark.h>

#include <set>

namespace
{

constexpr size_t made_file_count = 100'000;
constexpr size_t made_file_size = 2000;

struct query
{
    const char* text; // without "'"
    unsigned flags;
    const char* grep_options;
};

std::string system_headers()
{
    return "/usr/include";
}

std::string made_tree()
{
    static const temp_dir tree;
    [[maybe_unused]] static const bool filled = [] {
        const std::string source = sample_cpp(made_file_count * made_file_size);
        std::set<std::string> written;
        for (const std::string& path : sample_paths(2 * made_file_count))
            if (written.size() < made_file_count && written.insert(path).second)
                tree.write(path, source.substr((written.size() - 1) * made_file_size, made_file_size) +
                                     (written.size() % 100 == 0 ? "\npthread_mutex_lock(&lock);\n" : "\n"));
        return true;
    }();
    return tree.path();
}

size_t count_match_lines(std::wstring_view report)
{
    size_t count = 0;
    for (size_t at = 0; at < report.size(); at = report.find('\n', at) + 1)
        count += report[at] == ' ' &&
                 report[report.find_first_not_of(L"0123456789", report.find_first_not_of(' ', at))] == ':';
    return count;
}

// Both answer how many lines have a match.
size_t search(const std::string& folder, const query& wanted)
{
    search_spec spec{ fromUtf8(wanted.text), std::make_unique<file_pattern>(fromUtf8(wanted.text), wanted.flags) };
    spec.scope.places.paths = { folder };
    size_t lines = 0;
    bool done = false;
    file_search::start(std::move(spec), { [&](std::wstring_view piece) { lines += count_match_lines(piece); },
                                          [&](search_outcome) { done = true; } });
    if (!run_until([&] { return done; }, std::chrono::minutes(5)))
        throw std::runtime_error("the search has not ended");
    return lines;
}

// With -R it follows links, as a search does; but it reads a folder once for each link to it.
size_t grep(const std::string& folder, const query& wanted)
{
    const std::string command = std::string("LC_ALL=C.UTF-8 grep -RnI ") + wanted.grep_options + " -e '" + wanted.text +
                                "' '" + folder + "' | wc -l";
    const std::unique_ptr<FILE, int (*)(FILE*)> output(popen(command.c_str(), "r"), pclose);
    size_t lines = 0;
    if (!output || fscanf(output.get(), "%zu", &lines) != 1)
        throw std::runtime_error("grep has not run");
    return lines;
}

void find_in_files(benchmark::State& state, std::string (*tree)(), query wanted)
{
    init_process_locale();
    start_main_loop();
    const std::string folder = tree();
    grep(folder, wanted); // fills the system's cache
    double own_seconds = 0, grep_seconds = 0;
    for (auto _ : state)
    {
        const double start = time_now_seconds();
        state.counters["lines"] = double(search(folder, wanted));
        const double middle = time_now_seconds();
        state.counters["grep_lines"] = double(grep(folder, wanted));
        state.SetIterationTime(middle - start);
        own_seconds += middle - start;
        grep_seconds += time_now_seconds() - middle;
    }
    state.counters["grep_ms"] = 1000 * grep_seconds / double(state.iterations());
    state.counters["times_grep"] = own_seconds / grep_seconds;
}

[[maybe_unused]] const bool registered = [] {
    const std::pair<std::string, query> queries[] = {
        { "literal", { "pthread_mutex_lock", FIND_CASE_SENSITIVE, "-F" } },
        { "literal_any_case", { "pthread_mutex_lock", 0, "-Fi" } },
        { "common_word", { "return", FIND_CASE_SENSITIVE | FIND_WHOLE_WORD, "-Fw" } },
        { "pattern", { "[a-z]+_(un)?lock\\(", FIND_CASE_SENSITIVE | FIND_REGEX, "-E" } },
        { "pattern_without_text", { "[0-9]{4}[a-f][A-Z]", FIND_CASE_SENSITIVE | FIND_REGEX, "-E" } },
    };
    for (const auto& [place, tree] : { std::pair("headers/", &system_headers), std::pair("made/", &made_tree) })
        for (const auto& [name, wanted] : queries)
            benchmark::RegisterBenchmark((place + name).c_str(), find_in_files, tree, wanted)
                ->UseManualTime()
                ->Iterations(3)
                ->Unit(benchmark::kMillisecond);
    return true;
}();

} // namespace
