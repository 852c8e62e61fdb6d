// What a frame of a 1920 x 1080 view of C++ costs: gutter and text, with and without the background behind them.

#include "bench/support/sample_text.h"
#include "tests/support/painted_view.h"
#include "zuradev/core/wide_string.h"

#include <benchmark/benchmark.h>

namespace
{

constexpr int width = 1920, height = 1080;
constexpr size_t megabyte = 1 << 20;

// A scene takes seconds to set up, so it is run only once.
void fixedFrames(benchmark::internal::Benchmark* benchmark)
{
    benchmark->Iterations(300)->Unit(benchmark::kMillisecond);
}

struct Scene
{
    explicit Scene(const std::wstring& text, const std::string& options = "{}") : f(engine, "", width, height, options)
    {
        f.buffer->storage().insertCharacters(0, text);
    }

    // The caret goes there too, so that brackets and the active guide are looked for.
    void scrollTo(double fraction)
    {
        const point most = f.view->maximumContainedTranslation();
        const bool oneRow = most.y == 0;
        f.view->setTranslation({ oneRow ? std::floor(most.x * fraction) : 0, std::floor(most.y * fraction) }, false);
        const int64_t caret = f.view->viewToPoint(f.view->translation() + point{ 200, height / 2.0 });
        f.view->mutableSelectionSet() = SelectionSet({ caret, caret });
    }

    SelectionSet spread(int64_t count, int64_t length) const
    {
        SelectionSet regions;
        for (int64_t i = 0, step = f.buffer->size() / count; i < count; i++)
            regions.unsafeAdd({ i * step, i * step + length });
        return regions;
    }

    // The first frame lays the text out and makes the glyphs.
    void run(benchmark::State& state, const std::function<void()>& frame)
    {
        frame();
        for (auto _ : state)
            frame();
    }

    engine_fixture engine{ painted_view::packages };
    painted_view f;
    const picture target{ width, height };
};

const std::wstring& source()
{
    static const std::wstring text = fromUtf8(sample_cpp(20 * megabyte));
    return text;
}

void contents(benchmark::State& state, double fraction)
{
    Scene s(source());
    s.scrollTo(fraction);
    s.run(state, [&] { s.f.paint_contents(s.target.context); });
}
BENCHMARK_CAPTURE(contents, start, 0)->Apply(fixedFrames);
BENCHMARK_CAPTURE(contents, end, 1)->Apply(fixedFrames);

void frame(benchmark::State& state, double fraction, std::optional<rect> clip, void (*prepare)(Scene&))
{
    Scene s(source());
    s.scrollTo(fraction);
    if (prepare)
        prepare(s);
    s.run(state, [&] { s.f.paint(s.target, clip); });
}

void selectAll(Scene& s)
{
    s.f.view->mutableSelectionSet() = SelectionSet({ 0, s.f.buffer->size() });
}

void addCarets(Scene& s)
{
    s.f.view->mutableSelectionSet() = s.spread(100'000, 0);
}

void addMatches(Scene& s)
{
    s.f.view->selection()->auxSelection("find") = {
        s.spread(1'000'000, 3), s.f.buffer->intern(""), {}, AuxSelection::UseHighlightStyle | AuxSelection::DrawOutlined
    };
}

BENCHMARK_CAPTURE(frame, start, 0, {}, nullptr)->Apply(fixedFrames);
BENCHMARK_CAPTURE(frame, end, 1, {}, nullptr)->Apply(fixedFrames);
BENCHMARK_CAPTURE(frame, one_row, 1, rect{ 0, 540, width, 560 }, nullptr)->Apply(fixedFrames);
BENCHMARK_CAPTURE(frame, all_selected, 0.5, {}, selectAll)->Apply(fixedFrames);
BENCHMARK_CAPTURE(frame, 100000_carets, 0.5, {}, addCarets)->Apply(fixedFrames);
BENCHMARK_CAPTURE(frame, million_matches, 0.5, {}, addMatches)->Apply(fixedFrames);

void minimap(benchmark::State& state, void (*prepare)(Scene&))
{
    Scene s(source());
    if (prepare)
        prepare(s);
    s.run(state, [&] { s.f.paint_minimap(s.target, { width - 150, 0, width, height }); });
}
BENCHMARK_CAPTURE(minimap, plain, nullptr)->Apply(fixedFrames);
BENCHMARK_CAPTURE(minimap, all_selected, selectAll)->Apply(fixedFrames);
BENCHMARK_CAPTURE(minimap, million_matches, addMatches)->Apply(fixedFrames);

// The middle of 100 MB without a line feed, with matches all over it.
void oneLine(benchmark::State& state, const char* options)
{
    std::wstring line = fromUtf8(sample_english(100 * megabyte));
    std::ranges::replace(line, L'\n', L' ');
    Scene s(line, options);
    s.scrollTo(0.5);
    addMatches(s);
    s.run(state, [&] { s.f.paint(s.target); });
}
BENCHMARK_CAPTURE(oneLine, unwrapped, "{'word_wrap': false}")->Apply(fixedFrames);
BENCHMARK_CAPTURE(oneLine, wrapped, "{'word_wrap': true}")->Apply(fixedFrames);

} // namespace
