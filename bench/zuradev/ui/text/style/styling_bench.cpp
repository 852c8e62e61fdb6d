// What language files cost at start-up, and what a scope costs to style.

#include "tests/support/package_fixture.h"
#include "zuradev/ui/text/lexer/plist.h"
#include "zuradev/ui/text/scope/meta_info.h"
#include "zuradev/ui/text/style/styler.h"
#include "zuradev/ui/text/syntax/syntax_manager.h"

#include <benchmark/benchmark.h>

namespace
{

constexpr wchar_t schemePath[] = L"Packages/Color Scheme - Default/Rookery Night.tmTheme";

void readPropertyList(benchmark::State& state, bool useCache)
{
    const package_fixture packages({ "C++" });
    const auto read = [useCache] {
        plist_context context;
        boost::any tree;
        parsePropertyList(L"Packages/C++/C.tmLanguage", tree, &context, useCache);
    };
    read();
    for (auto _ : state)
        read();
    state.SetItemsProcessed(state.iterations());
}
BENCHMARK_CAPTURE(readPropertyList, xml, false)->Unit(benchmark::kMicrosecond);
BENCHMARK_CAPTURE(readPropertyList, cache, true)->Unit(benchmark::kMicrosecond);

// The registry, the metadata and one colour scheme, from their caches.
void startUp(benchmark::State& state)
{
    const package_fixture packages(package_fixture::all_shipped());
    const auto start = [&] {
        SyntaxManager().init(packages.loader());
        const MetaInfoManager metaInfo;
        SelectorStyler().loadFromFile(schemePath);
    };
    start();
    for (auto _ : state)
        start();
}
BENCHMARK(startUp)->Unit(benchmark::kMicrosecond);

void styleScope(benchmark::State& state, bool seenBefore)
{
    const package_fixture packages({ "Color Scheme - Default" });
    Styler styler(make_sp<SelectorStyler>());
    styler.selectorStyler->loadFromFile(schemePath);
    memory_arena arena(1024);
    const NameStack scope = StringIdTable(arena).lookup(
        "source.c++ meta.class.c++ meta.block.c++ meta.block.c++ string.quoted.double.c constant.character.escape.c ");
    for (auto _ : state)
    {
        if (!seenBefore)
            styler.resetNameCache();
        benchmark::DoNotOptimize(styler.style(scope));
    }
    state.SetItemsProcessed(state.iterations());
}
BENCHMARK_CAPTURE(styleScope, first_sight, false);
BENCHMARK_CAPTURE(styleScope, seen_before, true);

} // namespace
