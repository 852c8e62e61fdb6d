// Reading and writing a value file of 50 MB, with nlohmann/json on the same text for comparison.
#include "bench/support/sample_text.h"
#include "ui/settings/value_parser.h"
#include "ui/settings/value_writer.h"

#include <benchmark/benchmark.h>
#include <malloc.h>
#include <nlohmann/json.hpp>
#include <random>

namespace
{

constexpr size_t file_size = 50'000'000;
constexpr size_t unsaved_text_size = 300;

// Like a document in a session file: short keys, paths, numbers, small lists, and some text that needs escapes.
value make_sheet(const std::string& path, std::string unsaved_text, std::mt19937& random)
{
    std::ranges::replace(unsaved_text, '\t', ' '); // we write a tab as it is, which strict JSON refuses
    value_array selection;
    for (auto n = 1 + random() % 4; n > 0; --n)
        selection.push_back(value_array{ random() % 100'000, random() % 100'000 });
    return value_map{
        { "contents", std::move(unsaved_text) },
        { "file", path },
        { "file_write_time", int64_t(random()) << 20 },
        { "name", value() },
        { "selection", std::move(selection) },
        { "settings", value_map{ { "syntax", "Packages/C++/C++.tmLanguage" }, { "tab_size", 4 }, { "wrap", true } } },
        { "translation", value_array{ 0.0, double(random() % 1'000'000) / 16 } },
        { "zoom_level", double(random()) / 1e9 },
    };
}

const std::string& sample_file()
{
    static const std::string text = [] {
        const std::vector<std::string> paths = sample_paths(10'000);
        const std::string code = sample_cpp(1'000'000);
        std::mt19937 random;
        value_array sheets;
        string_buffer out;
        while (out.size() < file_size)
        {
            std::string unsaved = code.substr(random() % code.size(), random() % unsaved_text_size);
            sheets.push_back(make_sheet(paths[sheets.size() % paths.size()], std::move(unsaved), random));
            write_pretty_value_indented(sheets.back(), &out, 1);
        }
        out.clear();
        write_pretty_value(std::move(sheets), &out);
        return out.str();
    }();
    return text;
}

value parse_ours(const std::string& text)
{
    value tree;
    if (!parse_value(text, &tree))
        throw std::runtime_error("the sample does not parse");
    return tree;
}

nlohmann::json parse_theirs(const std::string& text)
{
    return nlohmann::json::parse(text);
}

template <void (*write)(const value&, string_buffer*)>
size_t write_ours(const value& tree)
{
    string_buffer out;
    write(tree, &out);
    benchmark::DoNotOptimize(out.data());
    return out.size();
}

template <int indent>
size_t write_theirs(const nlohmann::json& tree)
{
    return tree.dump(indent, '\t').size();
}

// Freeing the tree is not timed.
template <auto parse>
void parsing(benchmark::State& state)
{
    const std::string& text = sample_file();
    for (auto _ : state)
    {
        {
            auto tree = parse(text);
            benchmark::DoNotOptimize(tree);
            state.PauseTiming();
        }
        state.ResumeTiming();
    }
    state.SetBytesProcessed(state.iterations() * int64_t(text.size()));
}

template <auto parse, auto write>
void writing(benchmark::State& state)
{
    const auto tree = parse(sample_file());
    size_t bytes = 0;
    for (auto _ : state)
        bytes += write(tree);
    state.SetBytesProcessed(int64_t(bytes));
}

// Nobody starts on a heap that the tree of the one before has left in pieces.
void few_long_runs(benchmark::internal::Benchmark* b)
{
    b->Setup([](const benchmark::State&) { malloc_trim(0); })->Unit(benchmark::kMillisecond)->Iterations(5);
}

BENCHMARK(parsing<parse_ours>)->Name("parse/value")->Apply(few_long_runs);
BENCHMARK(parsing<parse_theirs>)->Name("parse/nlohmann")->Apply(few_long_runs);
BENCHMARK(writing<parse_ours, write_ours<write_pretty_value>>)->Name("write_pretty/value")->Apply(few_long_runs);
BENCHMARK(writing<parse_theirs, write_theirs<1>>)->Name("write_pretty/nlohmann")->Apply(few_long_runs);
BENCHMARK(writing<parse_ours, write_ours<write_value>>)->Name("write_compact/value")->Apply(few_long_runs);
BENCHMARK(writing<parse_theirs, write_theirs<-1>>)->Name("write_compact/nlohmann")->Apply(few_long_runs);

} // namespace
