// What the way through the scheduler costs, for files that the system has in memory.
#include "bench/support/sample_text.h"
#include "px/gtk/run_loop.h"
#include "px/main_queue.h"
#include "tests/support/main_loop.h"
#include "tests/support/temp_dir.h"

#include <benchmark/benchmark.h>

namespace
{
constexpr int file_count = 2000;

struct sample_files
{
    explicit sample_files(int64_t size)
    {
        const std::string text = sample_cpp(size_t(size)).substr(0, size_t(size));
        for (int i = 0; i < file_count; ++i)
            paths.push_back(dir.write(std::to_string(i), text));
    }

    temp_dir dir;
    std::vector<std::string> paths;
};

struct progress
{
    nested_loop loop;
    int files = 0;
    int64_t bytes = 0;
};

class counting_callback : public read_file_callback
{
public:
    explicit counting_callback(progress* total) : total(total) {}

    void async_file_read(const_substring, const unsigned char*, uint64_t) override {}
    void main_file_read(const_substring, const unsigned char*, uint64_t size) override
    {
        total->bytes += int64_t(size);
        if (++total->files == file_count)
            total->loop.stop();
    }

private:
    progress* total;
};

int64_t plain_loop(const sample_files& files)
{
    int64_t bytes = 0;
    for (const std::string& path : files.paths)
        if (std::string text; read_file(path.c_str(), &text, max_settings_file_size))
            bytes += int64_t(text.size());
    return bytes;
}

int64_t scheduler(const sample_files& files)
{
    px_file_system* fs = start_main_loop();
    progress total;
    for (const std::string& path : files.paths)
        fs->read_file(path, std::make_unique<counting_callback>(&total), max_settings_file_size, 0);
    total.loop.run();
    return total.bytes;
}

template <int64_t (*read_all)(const sample_files&)>
void read_files(benchmark::State& state)
{
    const sample_files files(state.range(0));
    int64_t bytes = 0;
    for (auto _ : state)
        bytes += read_all(files);
    state.SetItemsProcessed(state.iterations() * file_count);
    state.SetBytesProcessed(bytes);
}

void main_queue_items(benchmark::State& state)
{
    start_main_loop();
    const int64_t batch = state.range(0);
    for (auto _ : state)
    {
        nested_loop loop;
        for (int64_t i = 1; i < batch; ++i)
            px_set_timeout([] {}, 0);
        px_set_timeout([&] { loop.stop(); }, 0);
        loop.run();
    }
    state.SetItemsProcessed(state.iterations() * batch);
}
} // namespace

BENCHMARK(read_files<plain_loop>)->Arg(4 << 10)->Arg(64 << 10)->Unit(benchmark::kMillisecond)->UseRealTime();
BENCHMARK(read_files<scheduler>)->Arg(4 << 10)->Arg(64 << 10)->Unit(benchmark::kMillisecond)->UseRealTime();
BENCHMARK(main_queue_items)->Arg(1)->Arg(1000);
