// Scanning and watching package folders, and the reads of a start-up.
#include "bench/support/sample_text.h"
#include "tests/support/main_loop.h"
#include "tests/support/temp_dir.h"
#include "ui/settings/file_change_listener.h"
#include "ui/settings/platform_variants.h"
#include "ui/settings/startup_cache.h"
#include "ui/settings/startup_cache_fs.h"

#include <benchmark/benchmark.h>

#include <fcntl.h>

namespace
{

constexpr int package_count = 200;
constexpr int files_per_package = 100;
constexpr int file_count = package_count * files_per_package;

std::string package_name(int number)
{
    return "Package " + std::to_string(number);
}

// Each has files of its own and three subfolders.
struct many_packages : temp_dir
{
    many_packages()
    {
        const char* const places[] = { "/", "/Snippets/", "/Syntaxes/", "/Syntaxes/Tests/" };
        for (int p = 0; p < package_count; ++p)
            for (int f = 0; f < files_per_package; ++f)
                write(package_name(p) + places[f % 4] + "File " + std::to_string(f) + ".corvane-settings", "{}");
        // Lets the folders age: a new watch reports those that have only just changed.
        run_for(std::chrono::milliseconds(2100));
    }
};

const temp_dir& packages()
{
    static const many_packages folder;
    return folder;
}

void wait_for(benchmark::State& state, const std::function<bool()>& condition)
{
    if (!run_until(condition))
        state.SkipWithError("timed out");
}

SP<catalogue> scanned_catalogue(benchmark::State& state)
{
    const SP<catalogue> scanned =
        new catalogue(start_main_loop(), packages().path(), {}, {}, {}, default_file_compare, nullptr, 0);
    wait_for(state, [&] { return !scanned->is_scanning(); });
    if (scanned->get_total_num_files() != file_count)
        state.SkipWithError("files are missing");
    return scanned;
}

// With a watch on every folder.
void first_scan(benchmark::State& state)
{
    packages();
    for (auto _ : state)
    {
        SP<catalogue> scanned = scanned_catalogue(state);
        state.PauseTiming();
        scanned.reset();
        drain_main_queue();
        state.ResumeTiming();
    }
    state.SetItemsProcessed(state.iterations() * file_count);
}
BENCHMARK(first_scan)->Unit(benchmark::kMillisecond)->UseRealTime();

void repeated_scan(benchmark::State& state)
{
    const SP<catalogue> scanned = scanned_catalogue(state);
    for (auto _ : state)
    {
        scanned->refresh(nullptr);
        wait_for(state, [&] { return !scanned->is_scanning(); });
    }
    state.SetItemsProcessed(state.iterations() * file_count);
}
BENCHMARK(repeated_scan)->Unit(benchmark::kMillisecond)->UseRealTime();

// What the main thread pays for the files of one name, and for those of one pattern.
void find_by_name(benchmark::State& state)
{
    const SP<catalogue> scanned = scanned_catalogue(state);
    for (auto _ : state)
    {
        std::vector<const catalogue::file*> files;
        scan_with_platform_variants(scanned.get(), "File 0.corvane-settings", false, &files);
        benchmark::DoNotOptimize(files.data());
    }
    state.SetItemsProcessed(state.iterations() * file_count);
}
BENCHMARK(find_by_name)->Unit(benchmark::kMillisecond);

void find_by_pattern(benchmark::State& state)
{
    const SP<catalogue> scanned = scanned_catalogue(state);
    for (auto _ : state)
    {
        std::vector<const catalogue::file*> files;
        scanned->scan("*.tmLanguage", &files);
        benchmark::DoNotOptimize(files.data());
    }
    state.SetItemsProcessed(state.iterations() * file_count);
}
BENCHMARK(find_by_pattern)->Unit(benchmark::kMillisecond);

// 100 ms of it are the time for which the watch collects changes.
void change_to_listener(benchmark::State& state)
{
    struct : file_change_listener
    {
        void on_file_modified(const catalogue::file*) override { heard = true; }
        bool heard = false;
    } listener;
    const SP<catalogue> scanned = scanned_catalogue(state);
    scanned->add_change_listener(&listener);
    for (auto _ : state)
    {
        listener.heard = false;
        packages().write(package_name(0) + "/File 0.corvane-settings", "{}");
        wait_for(state, [&] { return listener.heard; });
    }
    scanned->remove_change_listener(&listener);
}
BENCHMARK(change_to_listener)->Unit(benchmark::kMillisecond)->UseRealTime()->Iterations(20);

struct counting_callback : read_file_callback
{
    explicit counting_callback(uint64_t* bytes) : bytes(bytes) {}
    void async_file_read(const_substring, const unsigned char*, uint64_t) override {}
    void main_file_read(const_substring, const unsigned char*, uint64_t size) override { *bytes += size; }

    uint64_t* bytes;
};

// Makes the next read of the file go to the disk. Its folder entry and inode stay in memory.
void evict(const std::string& path)
{
    const unique_fd file(open(path.c_str(), O_RDONLY));
    fdatasync(file.get());
    posix_fadvise(file.get(), 0, 0, POSIX_FADV_DONTNEED);
}

// 300 files of 4 KB. With the cache, opening and closing it count too.
void startup_reads(benchmark::State& state)
{
    constexpr size_t count = 300;
    constexpr size_t file_size = 4096;
    const bool with_cache = state.range(0);
    const bool cold = state.range(1);

    const temp_dir folder;
    const std::string cache_file = folder / "Startup.cache";
    const std::string text = sample_python(count * file_size);
    std::vector<std::string> paths;
    for (size_t i = 0; i < count; ++i)
        paths.push_back(folder.write(package_name(int(i)) + "/settings", text.substr(i * file_size, file_size)));

    const auto fs = create_startup_cache_fs(start_main_loop());
    const auto start_up = [&] {
        if (with_cache)
            init_startup_cache(cache_file.c_str(), {});
        uint64_t bytes = 0;
        for (const std::string& path : paths)
            fs->read_file(path, std::make_unique<counting_callback>(&bytes), max_settings_file_size, 0);
        wait_for(state, [&] { return bytes == count * file_size; });
        if (with_cache)
            write_startup_cache();
    };

    start_up();
    for (auto _ : state)
    {
        if (cold)
        {
            state.PauseTiming();
            std::ranges::for_each(paths, evict);
            evict(cache_file);
            state.ResumeTiming();
        }
        start_up();
    }
    state.SetBytesProcessed(int64_t(state.iterations() * count * file_size));
}
BENCHMARK(startup_reads)
    ->ArgNames({ "cache", "cold" })
    ->ArgsProduct({ { 0, 1 }, { 0, 1 } })
    ->Unit(benchmark::kMillisecond)
    ->UseRealTime()
    ->Iterations(30);

} // namespace
