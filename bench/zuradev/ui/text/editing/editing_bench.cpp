// What one command costs at many carets, and what replacing a million matches does.
#include "tests/support/view_fixture.h"
#include "zuradev/ui/text/editing/deleting.h"
#include "zuradev/ui/text/editing/find_replace.h"
#include "zuradev/ui/text/editing/horizontal_motion.h"
#include "zuradev/ui/text/editing/scoped_action.h"
#include "zuradev/ui/text/editing/typing.h"
#include "zuradev/ui/text/editing/vertical_motion.h"
#include "zuradev/ui/text/snippet/snippet_insertion.h"

#include <benchmark/benchmark.h>

namespace
{

using View = const SP<TextBufferView>&;

constexpr char cppOptions[] = "{'syntax': 'Packages/C++/C++.tmLanguage'}";
constexpr int replacements = 1'000'000;

std::string repeated(int64_t count, const std::string& line)
{
    std::string text;
    while (count-- > 0)
        text += line;
    return text;
}

// Each round starts from the same text, with its layout done.
void atEveryCaret(benchmark::State& state, const char* options, void (*command)(View))
{
    engine_fixture engine({ "C++" });
    view_fixture f(repeated(state.range(0), "    total += value|;\n"), options);
    for (auto _ : state)
    {
        {
            const ScopedAction action("command", f.buffer);
            command(f.view);
        }
        state.PauseTiming();
        f.buffer->softUndo();
        f.view->viewExtents();
        state.ResumeTiming();
    }
    state.SetItemsProcessed(state.iterations() * state.range(0));
}

void key(View view)
{
    insertAndDecodeCharacters(view, L"x");
}

void enter(View view)
{
    insertAndDecodeCharacters(view, L"\n");
}

void backspace(View view)
{
    leftDeleteCharacters(view, true);
}

void wordLeft(View view)
{
    shiftSelectionRegionsByWords(view, false, false);
}

void down(View view)
{
    shiftSelectionRegionsVertically(view, true, false, false);
}

void bracketPair(View view)
{
    insertSnippet(view, 0, L"($0)", SnippetVariables());
}

void manyCarets(benchmark::internal::Benchmark* b)
{
    b->Arg(10'000)->Arg(100'000)->Unit(benchmark::kMillisecond)->Iterations(3);
}

BENCHMARK_CAPTURE(atEveryCaret, keyInPlainText, "{}", key)->Apply(manyCarets);
BENCHMARK_CAPTURE(atEveryCaret, key, cppOptions, key)->Apply(manyCarets);
BENCHMARK_CAPTURE(atEveryCaret, enter, cppOptions, enter)->Apply(manyCarets);
BENCHMARK_CAPTURE(atEveryCaret, backspace, cppOptions, backspace)->Apply(manyCarets);
BENCHMARK_CAPTURE(atEveryCaret, wordLeft, cppOptions, wordLeft)->Apply(manyCarets);
BENCHMARK_CAPTURE(atEveryCaret, down, cppOptions, down)->Apply(manyCarets);
BENCHMARK_CAPTURE(atEveryCaret, bracketPair, cppOptions, bracketPair)->Apply(manyCarets);

void millionMatches(benchmark::State& state, const char* options, bool timesUndo)
{
    engine_fixture engine({ "C++" });
    view_fixture f(repeated(replacements / 2, "    value = next(value) + 1;\n"), options);
    const auto replaceThem = [&] { replaceAll(f.view, {}, L"value", L"amount", FIND_CASE_SENSITIVE); };
    if (timesUndo)
        replaceThem();
    for (auto _ : state)
    {
        timesUndo ? f.buffer->undo() : replaceThem();
        f.view->viewExtents();
    }
    state.SetItemsProcessed(replacements);
}

void once(benchmark::internal::Benchmark* b)
{
    b->Unit(benchmark::kMillisecond)->Iterations(1);
}

BENCHMARK_CAPTURE(millionMatches, replaceInPlainText, "{}", false)->Apply(once);
BENCHMARK_CAPTURE(millionMatches, undoInPlainText, "{}", true)->Apply(once);
BENCHMARK_CAPTURE(millionMatches, replace, cppOptions, false)->Apply(once);
BENCHMARK_CAPTURE(millionMatches, undo, cppOptions, true)->Apply(once);

} // namespace
