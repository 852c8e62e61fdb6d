// Whole documents: from the file to the buffer and back, and edits with their undo records.
#include "base/process_locale.h"
#include "bench/support/sample_text.h"
#include "tests/support/grammar_fixture.h"
#include "tests/support/main_loop.h"
#include "ui/model/command.h"
#include "zuradev/core/wide_string.h"
#include "zuradev/ui/text/buffer/file_buffer_source.h"
#include "zuradev/ui/text/buffer/text_buffer.h"
#include "zuradev/ui/text/style/styler_manager.h"
#include "zuradev/ui/text/token/text_search.h"

#include <benchmark/benchmark.h>
#include <fstream>
#include <malloc.h>

namespace
{

constexpr size_t megabyte = 1'000'000;

struct Sample
{
    std::string (*make)(size_t bytes);
    size_t bytes;
    const wchar_t* grammar;
};

constexpr Sample plain{ sample_english, 100 * megabyte, L"" };
constexpr Sample cpp{ sample_cpp, 20 * megabyte, L"Packages/C++/C++.tmLanguage" };

// A sample as a file, with the services that reading it takes.
class SampleFile
{
public:
    explicit SampleFile(const Sample& sample)
        : sample(sample), path(fromUtf8(dir.write("sample", sample.make(sample.bytes))))
    {
        static const grammar_fixture grammars = [] {
            init_process_locale();
            return grammar_fixture({ "C++" });
        }();
        if (!StylerManager::alive())
            StylerManager::startup();
        begin_reading_files();
    }

    // That many times at once.
    std::vector<SP<TextBuffer>> open(size_t count = 1) const
    {
        std::vector<SP<TextBuffer>> buffers;
        while (buffers.size() < count)
        {
            TextBuffer& buffer = *buffers.emplace_back(new TextBuffer);
            buffer.storage().syntax(std::wstring(sample.grammar));
            buffer.associate(std::make_unique<FileBufferSource>(path, FileEncoding::Undefined));
        }
        if (!run_until([&] { return std::ranges::none_of(buffers, &TextBuffer::isReading); }))
            throw std::runtime_error("the read did not end");
        return buffers;
    }

    void append(const std::string& text) const { std::ofstream(toUtf8(path), std::ios::app) << text; }

private:
    const Sample& sample;
    temp_dir dir;
    std::wstring path;
};

void readFiles(benchmark::State& state, const Sample& sample)
{
    const SampleFile file(sample);
    for (auto _ : state)
    {
        auto buffers = file.open(size_t(state.range(0)));
        state.PauseTiming();
        buffers.clear();
        state.ResumeTiming();
    }
    state.SetBytesProcessed(state.iterations() * state.range(0) * int64_t(sample.bytes));
}

void save(benchmark::State& state, const Sample& sample)
{
    const SampleFile file(sample);
    const SP<TextBuffer> buffer = file.open()[0];
    for (auto _ : state)
        if (!buffer->save())
            state.SkipWithError(buffer->saveError().c_str());
    state.SetBytesProcessed(state.iterations() * int64_t(sample.bytes));
}

// Words of five letters and a blank, so that groups are both made and reopened.
void type(benchmark::State& state, const Sample& sample)
{
    const SP<TextBuffer> buffer = SampleFile(sample).open()[0];
    const SP<TextBufferSelection> selection = buffer->addSelection();
    SelectionSet& carets = selection->autoSelectionSet();
    carets.clear();
    for (int64_t i = 1; i <= state.range(0); ++i)
    {
        const int64_t position = buffer->size() * i / (state.range(0) + 1);
        carets.add({ position, position });
    }

    size_t typed = 0;
    for (auto _ : state)
    {
        const char c = ++typed % 60 == 0 ? '\n' : "words "[typed % 6];
        buffer->beginAction(make_command_string("insert", value_map{ { "characters", std::string(1, c) } }));
        for (size_t i = 0; i < carets.size(); ++i)
            buffer->insertCharacters(carets[i].b, std::wstring(1, c));
        buffer->endAction(true, false);
    }
}

void replace(TextBuffer& buffer, const std::wstring& pattern, size_t count)
{
    SelectionSet matches;
    buffer.findAll(pattern, LITERAL, matches);
    if (matches.size() < count)
        throw std::runtime_error("too few matches");

    buffer.beginAction("replace_all");
    while (count-- > 0)
    {
        buffer.eraseCharacters(matches[count]);
        buffer.insertCharacters(matches[count].a, L"XY");
    }
    buffer.endAction(false, false);
}

void undoAMillionReplacements(benchmark::State& state, const Sample& sample, const wchar_t* pattern)
{
    const SP<TextBuffer> buffer = SampleFile(sample).open()[0];
    const SP<TextBufferSelection> selection = buffer->addSelection();
    replace(*buffer, pattern, 1'000'000);
    for (auto _ : state)
        buffer->undo();
}

void replaceInOneLineAndUndo(benchmark::State& state)
{
    const Sample oneLine{ [](size_t bytes) {
                             std::string text = sample_cpp(bytes).substr(0, bytes);
                             std::ranges::replace(text, '\n', ' ');
                             std::ranges::replace(text, '/', '+'); // no comment may swallow the line
                             std::ranges::replace(text, '#', '+');
                             return text;
                         },
                          90'000, cpp.grammar };
    const SP<TextBuffer> buffer = SampleFile(oneLine).open()[0];
    for (auto _ : state)
    {
        replace(*buffer, L"e", 3645);
        buffer->undo();
    }
}

void eraseAllAndUndo(benchmark::State& state, const Sample& sample)
{
    const SP<TextBuffer> buffer = SampleFile(sample).open()[0];
    for (auto _ : state)
    {
        buffer->eraseCharacters({ 0, buffer->size() });
        buffer->undo();
    }
}

// As a log is, each time that its tab is activated.
void reloadGrownFile(benchmark::State& state, const Sample& sample)
{
    const SampleFile file(sample);
    const SP<TextBuffer> buffer = file.open()[0];
    for (auto _ : state)
    {
        file.append("one more line\n");
        buffer->revert();
        if (!run_until([&] { return !buffer->isReading(); }))
            state.SkipWithError("the read did not end");
    }
}

// Every step of the history remembers the selections before it.
void rememberSelections(benchmark::State& state)
{
    const auto buffer = make_sp<TextBuffer>(std::wstring(size_t(2 * state.range(0) + state.max_iterations), 'x'));
    const SP<TextBufferSelection> selection = buffer->addSelection();
    const auto select = [&](int64_t start) {
        buffer->beginAction("move");
        SelectionSet carets;
        for (int64_t i = 0; i < state.range(0); ++i)
            carets.unsafeAdd({ start + 2 * i, start + 2 * i });
        selection->mutableSelectionSet() = std::move(carets);
        buffer->endAction(false, false);
    };
    select(0);
    selection->mutableSelectionStack().push(); // an earlier selection, which every step remembers too
    const size_t before = mallinfo2().uordblks + mallinfo2().hblkhd;
    int64_t start = 0;
    for (auto _ : state)
        select(++start);
    const size_t taken = mallinfo2().uordblks + mallinfo2().hblkhd - before;
    state.counters["bytes_per_caret"] = double(taken) / double(state.iterations() * state.range(0));
}

void inRealMilliseconds(benchmark::internal::Benchmark* benchmark)
{
    benchmark->Unit(benchmark::kMillisecond)->UseRealTime();
}

} // namespace

BENCHMARK_CAPTURE(readFiles, plain, plain)->Arg(1)->Arg(2)->Iterations(3)->Apply(inRealMilliseconds);
BENCHMARK_CAPTURE(readFiles, cpp, cpp)->Arg(1)->Arg(2)->Iterations(3)->Apply(inRealMilliseconds);
BENCHMARK_CAPTURE(save, plain, plain)->Iterations(3)->Apply(inRealMilliseconds);
BENCHMARK_CAPTURE(save, cpp, cpp)->Iterations(3)->Apply(inRealMilliseconds);
BENCHMARK_CAPTURE(type, cpp, cpp)->Arg(1)->Iterations(6000)->Unit(benchmark::kMicrosecond);
BENCHMARK_CAPTURE(type, cpp, cpp)->Arg(10'000)->Iterations(12)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(undoAMillionReplacements, plain, plain, L"th")->Iterations(1)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(undoAMillionReplacements, cpp, cpp, L"e")->Iterations(1)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(eraseAllAndUndo, plain, plain)->Iterations(3)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(eraseAllAndUndo, cpp, cpp)->Iterations(3)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(reloadGrownFile, plain, plain)->Iterations(3)->Apply(inRealMilliseconds);
BENCHMARK(rememberSelections)->Arg(100'000)->Iterations(80)->Unit(benchmark::kMillisecond);
BENCHMARK(replaceInOneLineAndUndo)->Iterations(3)->Unit(benchmark::kMillisecond);
