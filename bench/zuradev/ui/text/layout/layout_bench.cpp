// Laying out large documents: from nothing, after a change of width, font or folds, for a second view, and after a key.
#include "base/process_locale.h"
#include "bench/support/sample_text.h"
#include "tests/support/view_fixture.h"
#include "zuradev/core/wide_string.h"
#include "zuradev/ui/text/token/text_loader.h"

#include <benchmark/benchmark.h>

namespace
{

constexpr size_t megabyte = 1'000'000;
constexpr double wide = 1800, narrow = 300;

enum Sample
{
    prose,
    code,
    oneLine,
};

// Made at its first use. Benchmarks leave its text as they found it.
view_fixture& document(Sample sample)
{
    [[maybe_unused]] static const engine_fixture* const engine = (init_process_locale(), new engine_fixture({ "C++" }));
    static view_fixture* documents[oneLine + 1];
    if (documents[sample])
        return *documents[sample];

    auto* made = documents[sample] =
        new view_fixture("", "{'font_face': 'Monospace', 'font_size': 13, 'word_wrap': true}");
    if (sample == code)
        made->set("{'syntax': 'Packages/C++/C++.tmLanguage'}");
    std::string text = sample == code ? sample_cpp(100 * megabyte) : sample_english(100 * megabyte);
    if (sample == oneLine)
        std::ranges::replace(text, '\n', ' ');
    TextLoader loader(made->buffer->storage());
    loader.append(fromUtf8(text));
    loader.finish();
    return *made;
}

TextBufferView& laidOut(Sample sample, double width)
{
    view_fixture& f = document(sample);
    f.resize(width, 1080);
    f.view->viewExtents();
    return *f.view;
}

// The tokens are measured anew too, as in a file that has just been read.
void firstLayout(benchmark::State& state, Sample sample, double width)
{
    view_fixture& f = document(sample);
    f.resize(width, 1080);
    for (auto _ : state)
    {
        state.PauseTiming();
        f.view->dropLayout();
        // The tokens forget their widths with each change of font, so both changes are made here.
        f.buffer->addView(g_canvas)->viewExtents();
        f.buffer->storage().addLayout(f.view->style().geometry.layoutInfo(0, f.view->get_fold_data()));
        f.view->ensureLayout();
        state.ResumeTiming();
        benchmark::DoNotOptimize(f.view->viewExtents());
    }
    state.SetItemsProcessed(state.iterations() * f.buffer->size());
}

void changeOfWidth(benchmark::State& state, Sample sample, double width)
{
    TextBufferView& view = laidOut(sample, width);
    for (int step = 0; auto _ : state)
    {
        view.wrapWidth(float(width + ++step % 2 * 20));
        benchmark::DoNotOptimize(view.viewExtents());
    }
}

void changeOfFontSize(benchmark::State& state, Sample sample, double width)
{
    TextBufferView& view = laidOut(sample, width);
    for (int step = 0; auto _ : state)
    {
        document(sample).set(++step % 2 ? "{'font_size': 14}" : "{'font_size': 13}");
        benchmark::DoNotOptimize(view.viewExtents());
    }
    document(sample).set("{'font_size': 13}");
}

// As beside the first in another group.
void secondView(benchmark::State& state, Sample sample, double width)
{
    TextBufferView& view = laidOut(sample, width);
    for (auto _ : state)
    {
        const SP<TextBufferView> second = view.buffer()->addView(g_canvas);
        second->options(view.options());
        second->wrapWidth(float(width / 2));
        benchmark::DoNotOptimize(second->viewExtents());
    }
}

void foldAndUnfold(benchmark::State& state)
{
    TextBufferView& view = laidOut(code, wide);
    for (auto _ : state)
    {
        view.fold({ 1000, 3000 });
        view.viewExtents();
        view.unfold({ 1000, 3000 });
        view.viewExtents();
    }
}

// One iteration is one key, which types or erases a character, and the questions that follow it.
void typedCharacter(benchmark::State& state, Sample sample, double width)
{
    TextBufferView& view = laidOut(sample, width);
    TextBuffer& buffer = *view.buffer();
    const int64_t size = buffer.size(), caret = size / 2;
    auto press = [&] {
        buffer.beginAction("insert");
        if (buffer.size() == size)
            buffer.insertCharacters(caret, L"x");
        else
            buffer.eraseCharacters({ caret, caret + 1 });
        buffer.endAction(true, false);
        benchmark::DoNotOptimize(view.viewExtents());
        benchmark::DoNotOptimize(view.pointToView(caret));
    };
    for (auto _ : state)
        press();
    if (buffer.size() != size)
        press();
}

void offsetToPointAndBack(benchmark::State& state, Sample sample, double width)
{
    TextBufferView& view = laidOut(sample, width);
    for (int64_t offset = 0; auto _ : state)
    {
        offset = (offset + 7'654'321) % view.buffer()->size();
        benchmark::DoNotOptimize(view.viewToPoint(view.pointToView(offset)));
    }
}

} // namespace

BENCHMARK_CAPTURE(firstLayout, prose, prose, wide)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(firstLayout, code, code, wide)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(firstLayout, one_line_wrapped, oneLine, wide)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(changeOfWidth, nothing_wraps, code, wide)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(changeOfWidth, code_wraps, code, narrow)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(changeOfWidth, prose_wraps, prose, narrow)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(changeOfFontSize, code, code, wide)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(changeOfFontSize, prose, prose, wide)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(secondView, code, code, wide)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(secondView, prose_wraps, prose, wide)->Unit(benchmark::kMillisecond);
BENCHMARK(foldAndUnfold)->Unit(benchmark::kMicrosecond);
BENCHMARK_CAPTURE(typedCharacter, code, code, wide)->Unit(benchmark::kMicrosecond);
BENCHMARK_CAPTURE(typedCharacter, one_line, oneLine, 0)->Unit(benchmark::kMicrosecond);
BENCHMARK_CAPTURE(typedCharacter, one_line_wrapped, oneLine, wide)->Unit(benchmark::kMicrosecond);
BENCHMARK_CAPTURE(offsetToPointAndBack, code, code, wide)->Unit(benchmark::kMicrosecond);
BENCHMARK_CAPTURE(offsetToPointAndBack, one_line, oneLine, 0)->Unit(benchmark::kMicrosecond);
