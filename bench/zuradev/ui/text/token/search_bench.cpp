// Searches whose time must grow with the length of the text alone, however much of it repeats: look at the time for
// each character.
#include "base/process_locale.h"
#include "tests/support/grammar_fixture.h"
#include "zuradev/ui/text/style/styler_manager.h"
#include "zuradev/ui/text/token/text_search.h"
#include "zuradev/ui/text/token/token_storage.h"

#include <benchmark/benchmark.h>

namespace
{

// One line.
std::unique_ptr<TokenStorage> repeat(std::wstring_view piece, int64_t length)
{
    static const grammar_fixture grammars = [] {
        init_process_locale();
        return grammar_fixture(std::vector<std::string>());
    }();
    if (!StylerManager::alive())
        StylerManager::startup();
    std::wstring text;
    while (std::ssize(text) < length)
        text += piece;
    auto storage = std::make_unique<TokenStorage>();
    storage->insertCharacters(0, text);
    return storage;
}

void reportTimePerCharacter(benchmark::State& state)
{
    state.counters["per_character"] = benchmark::Counter(
        double(state.range(0)), benchmark::Counter::kIsIterationInvariantRate | benchmark::Counter::kInvert);
}

void forwards(benchmark::State& state, std::wstring_view piece, const std::wstring& wanted)
{
    const auto storage = repeat(piece, state.range(0));
    for (auto _ : state)
    {
        SelectionSet found;
        storage->findAll(wanted, LITERAL, found);
        benchmark::DoNotOptimize(found.size());
    }
    reportTimePerCharacter(state);
}

void backwards(benchmark::State& state, std::wstring_view piece, const std::wstring& wanted)
{
    const auto storage = repeat(piece, state.range(0));
    for (auto _ : state)
        benchmark::DoNotOptimize(storage->findBefore(wanted, LITERAL, storage->size()));
    reportTimePerCharacter(state);
}

void eachSize(benchmark::internal::Benchmark* benchmark)
{
    benchmark->Arg(20'000)->Arg(200'000)->Arg(2'000'000)->MinTime(0.1)->Unit(benchmark::kMicrosecond);
}

} // namespace

BENCHMARK_CAPTURE(forwards, zeros, L"0", L"00")->Apply(eachSize);
BENCHMARK_CAPTURE(forwards, zeros_half_the_text, L"0", std::wstring(10'000, L'0'))->Apply(eachSize);
BENCHMARK_CAPTURE(forwards, zeros_none, L"0", std::wstring(5'000, L'0') + L"1")->Apply(eachSize);
BENCHMARK_CAPTURE(forwards, ababab, L"ab", L"aba")->Apply(eachSize);
BENCHMARK_CAPTURE(forwards, csv, L"0,", L"0")->Apply(eachSize);
BENCHMARK_CAPTURE(backwards, zeros, L"0", L"00")->Apply(eachSize);
BENCHMARK_CAPTURE(backwards, zeros_half_the_text, L"0", std::wstring(10'000, L'0'))->Apply(eachSize);
BENCHMARK_CAPTURE(backwards, zeros_none, L"0", std::wstring(5'000, L'0') + L"1")->Apply(eachSize);
BENCHMARK_CAPTURE(backwards, ababab, L"ab", L"aba")->Apply(eachSize);
BENCHMARK_CAPTURE(backwards, csv, L"0,", L"0,0")->Apply(eachSize);
