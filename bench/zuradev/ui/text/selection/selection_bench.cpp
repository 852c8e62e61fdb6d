// What commands do to a selection of a hundred thousand regions.
#include "zuradev/ui/text/selection/selection_set.h"

#include <benchmark/benchmark.h>

namespace
{

constexpr size_t regionCount = 100'000;

size_t forwards(size_t step)
{
    return step;
}

size_t backwards(size_t step)
{
    return regionCount - 1 - step;
}

using Order = size_t (*)(size_t step);

SelectionSet carets(Order order)
{
    SelectionSet set;
    for (size_t step = 0; step < regionCount; ++step)
        set.add({ int64_t(10 * order(step)), int64_t(10 * order(step)) });
    return set;
}

void addCarets(benchmark::State& state, Order order)
{
    for (auto _ : state)
        benchmark::DoNotOptimize(carets(order));
    state.SetItemsProcessed(state.iterations() * regionCount);
}

void typeAndEraseAtEveryCaret(benchmark::State& state, Order order)
{
    SelectionSet set = carets(forwards);
    for (auto _ : state)
    {
        for (size_t step = 0; step < regionCount; ++step)
            set.charactersInserted(set[order(step)].b, 1, false, true);
        for (size_t step = 0; step < regionCount; ++step)
            set.charactersErased({ set[order(step)].b - 1, set[order(step)].b }, true);
    }
    state.SetItemsProcessed(state.iterations() * 2 * regionCount);
}

} // namespace

BENCHMARK_CAPTURE(addCarets, forwards, forwards)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(addCarets, backwards, backwards)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(typeAndEraseAtEveryCaret, forwards, forwards)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(typeAndEraseAtEveryCaret, backwards, backwards)->Unit(benchmark::kMillisecond);
