// The text storage on large documents: loading, memory, edits and search.
#include "base/process_locale.h"
#include "bench/support/sample_text.h"
#include "px/main_queue.h"
#include "tests/support/grammar_fixture.h"
#include "tests/support/main_loop.h"
#include "zuradev/core/wide_string.h"
#include "zuradev/ui/text/spelling/dictionary_manager.h"
#include "zuradev/ui/text/style/styler_manager.h"
#include "zuradev/ui/text/token/text_loader.h"
#include "zuradev/ui/text/token/text_search.h"
#include "zuradev/ui/text/token/token_storage.h"
#include "zuradev/ui/text/util/boost_regex.h"

#include <benchmark/benchmark.h>
#include <malloc.h>

namespace
{

constexpr size_t megabyte = 1'000'000;
constexpr size_t readerPiece = 256 * 1024;

size_t heapBytes()
{
    struct mallinfo2 heap = mallinfo2();
    return heap.uordblks + heap.hblkhd + hugeAlignedBytes();
}

// A text and its grammar, both made at their first use.
class Sample
{
public:
    Sample(std::string (*make)(), std::wstring grammar) : make(make), grammar(std::move(grammar)) {}

    const std::wstring& text()
    {
        if (text_.empty())
            text_ = fromUtf8(make());
        return text_;
    }

    // Appends piece by piece, as a file is read.
    std::unique_ptr<TokenStorage> load()
    {
        static const grammar_fixture grammars = [] {
            init_process_locale();
            return grammar_fixture({ "C++", "Language - English" });
        }();
        if (!StylerManager::alive())
            StylerManager::startup();

        auto storage = std::make_unique<TokenStorage>();
        storage->syntax(grammar);
        TextLoader loader(*storage);
        for (size_t at = 0; at < text().size(); at += readerPiece)
            loader.append(std::wstring_view(text_).substr(at, readerPiece));
        loader.finish();
        return storage;
    }

    // For those who leave the text as they found it.
    TokenStorage& shared()
    {
        if (!shared_)
            shared_ = load();
        return *shared_;
    }

private:
    std::string (*make)();
    std::wstring grammar;
    std::wstring text_;
    std::unique_ptr<TokenStorage> shared_;
};

std::string oneLine()
{
    std::string text = sample_english(100 * megabyte);
    std::ranges::replace(text, '\n', ' ');
    return text;
}

Sample plain([] { return sample_english(100 * megabyte); }, L"");
Sample cpp([] { return sample_cpp(20 * megabyte); }, L"Packages/C++/C++.tmLanguage");
Sample longLine(oneLine, L"");

// Destroys the storage, and notes how much memory that frees.
void reportMemory(benchmark::State& state, std::unique_ptr<TokenStorage> storage)
{
    double characters = double(storage->size());
    state.counters["of_which_distinct_tokens"] = double(storage->tokenTable().allocatedBytes()) / characters;
    size_t before = heapBytes();
    storage.reset();
    state.counters["bytes_per_character"] = double(before - heapBytes()) / characters;
}

void reportEdits(benchmark::State& state, size_t editsPerIteration)
{
    state.counters["per_edit"] = { double(editsPerIteration),
                                   benchmark::Counter::kIsIterationInvariantRate | benchmark::Counter::kInvert };
}

void load(benchmark::State& state, Sample* sample)
{
    sample->shared(); // compiles the grammar
    std::unique_ptr<TokenStorage> storage;
    for (auto _ : state)
        storage = sample->load();
    state.SetBytesProcessed(state.iterations() * storage->size());
    reportMemory(state, std::move(storage));
}

// A character and its backspace, at a percentage of the text.
void type(benchmark::State& state, Sample* sample)
{
    TokenStorage& storage = sample->shared();
    int64_t position = storage.size() * state.range(0) / 100;
    for (auto _ : state)
    {
        storage.insertCharacters(position, L"x");
        storage.eraseCharacters({ position, position + 1 });
    }
    reportEdits(state, 2);
}

void typeAt10000Places(benchmark::State& state, Sample* sample)
{
    constexpr int64_t places = 10'000;
    TokenStorage& storage = sample->shared();
    int64_t distance = storage.size() / places;
    for (auto _ : state)
    {
        for (int64_t place = places; place-- > 0;)
            storage.insertCharacters(place * distance, L"x");
        state.PauseTiming();
        for (int64_t place = 0; place < places; ++place)
            storage.eraseCharacters({ place * distance, place * distance + 1 });
        state.ResumeTiming();
    }
    reportEdits(state, places);
}

void edit20000Lines(benchmark::State& state, Sample* sample)
{
    constexpr int lines = 20'000;
    auto storage = sample->load();
    int distance = int(storage->countNewlines() / lines);
    for (auto _ : state)
        for (int line = 0; line < lines; ++line)
            storage->insertCharacters(storage->extractTextPoint(line * distance, 0), L"edited ");
    reportEdits(state, lines);
    reportMemory(state, std::move(storage));
}

// Finds them all, then replaces from the last to the first.
void replaceAMillion(benchmark::State& state, Sample* sample, const wchar_t* pattern)
{
    constexpr size_t wanted = 1'000'000;
    auto storage = sample->load();
    for (auto _ : state)
    {
        SelectionSet matches;
        storage->findAll(pattern, LITERAL, matches);
        if (matches.size() < wanted)
            return state.SkipWithError("too few matches");
        for (size_t i = wanted; i-- > 0;)
        {
            storage->eraseCharacters(matches[i]);
            storage->insertCharacters(matches[i].a, L"other");
        }
    }
    reportEdits(state, 2 * wanted);
    reportMemory(state, std::move(storage));
}

// 3,645 replacements in one line of 90 KB, inside one action.
void replaceInOneLine(benchmark::State& state, Sample* sample)
{
    constexpr int64_t places = 3645, length = 90'000;
    std::wstring line = sample->text().substr(0, length);
    std::ranges::replace_if(
        line, [](wchar_t c) { return c == '\n' || c == '/' || c == '#'; }, L' ');
    TokenStorage storage;
    storage.syntax(&sample->shared());
    storage.insertCharacters(0, line);
    for (auto _ : state)
    {
        storage.beginEdits();
        for (int64_t place = places; place-- > 0;)
        {
            int64_t position = place * length / places;
            storage.eraseCharacters({ position, position + 1 });
            storage.insertCharacters(position, L"other");
        }
        storage.endEdits();
    }
}

double millisecondsSince(clock_t start)
{
    return 1000.0 * double(clock() - start) / CLOCKS_PER_SEC;
}

void keyAfterLexingAll(benchmark::State& state, Sample* sample)
{
    auto storage = sample->load();
    storage->insertCharacters(0, L"R\"(");
    storage->updateLexerState(storage->size());
    for (auto _ : state)
        storage->insertCharacters(3, L"x");
}

// The time is that of all the work; the counters tell how long the main thread is held at a stretch.
void spelling(benchmark::State& state, Sample* sample)
{
    auto storage = sample->load();
    DictionaryManager::startup();
    auto checker = DictionaryManager::instance()->findSpellChecker(L"Packages/Language - English/en_US.dic");
    bool done = false;
    storage->spellingChecked = [&] { done = true; };
    double longest = 0;
    clock_t start;
    std::function<void()> betweenSlices = [&] {
        longest = std::max(longest, millisecondsSince(std::exchange(start, clock())));
        if (!done)
            px_set_timeout(betweenSlices, 0);
        else
            betweenSlices = nullptr;
    };
    for (auto _ : state)
    {
        start = clock();
        storage->spellChecker(checker);
        state.counters["switch_on_ms"] = millisecondsSince(std::exchange(start, clock()));
        betweenSlices();
        if (!run_until([&] { return !betweenSlices; }))
            std::abort();
    }
    state.counters["longest_turn_ms"] = longest;
    DictionaryManager::instance()->ignoreWord(storage->substr(storage->findMisspelledWords().at(0)));
    start = clock();
    storage->updateWordSpelling();
    state.counters["ignore_ms"] = millisecondsSince(start);
    DictionaryManager::shutdown();
}

// Runs the same search in the storage and, with Boost alone, in a string.
void search(benchmark::State& state, Sample* sample, const wchar_t* pattern, unsigned flags)
{
    const TokenStorage& storage = sample->shared();
    const std::wstring& text = sample->text();
    boost::wregex regex(pattern, (flags & LITERAL ? boost::wregex::literal : 0) |
                                     (flags & IGNORECASE ? boost::wregex::icase : 0));
    double inStorage = 0, inString = 0;
    for (auto _ : state)
    {
        SelectionSet found, expected;
        clock_t start = clock();
        storage.findAll(pattern, flags, found);
        clock_t between = clock();
        for (boost::wsregex_iterator match(text.begin(), text.end(), regex, boost::match_not_dot_newline), end;
             match != end; ++match)
            expected.unsafeAdd({ match->position(), match->position() + match->length() });
        inString += double(clock() - between) / CLOCKS_PER_SEC;
        inStorage += double(between - start) / CLOCKS_PER_SEC;

        state.SetIterationTime(double(between - start) / CLOCKS_PER_SEC);
        state.counters["matches"] = double(found.size());
        if (found != expected)
            return state.SkipWithError("the matches differ");
    }
    state.SetBytesProcessed(state.iterations() * storage.size());
    state.counters["times_flat"] = inStorage / inString;
}

void once(benchmark::internal::Benchmark* benchmark)
{
    benchmark->Iterations(1)->Unit(benchmark::kMillisecond);
}

void atStartMiddleAndEnd(benchmark::internal::Benchmark* benchmark)
{
    benchmark->DenseRange(0, 100, 50)->MinTime(0.2)->Unit(benchmark::kMicrosecond);
}

void storageTimeOnly(benchmark::internal::Benchmark* benchmark)
{
    benchmark->UseManualTime()->Iterations(2)->Unit(benchmark::kMillisecond);
}

} // namespace

BENCHMARK_CAPTURE(load, plain_100MB, &plain)->Apply(once)->MeasureProcessCPUTime();
BENCHMARK_CAPTURE(load, cpp_20MB, &cpp)->Apply(once)->MeasureProcessCPUTime();
BENCHMARK_CAPTURE(load, one_line_100MB, &longLine)->Apply(once)->MeasureProcessCPUTime();

BENCHMARK_CAPTURE(type, plain, &plain)->Apply(atStartMiddleAndEnd);
BENCHMARK_CAPTURE(type, cpp, &cpp)->Apply(atStartMiddleAndEnd);
BENCHMARK_CAPTURE(type, one_line, &longLine)->Apply(atStartMiddleAndEnd);
BENCHMARK_CAPTURE(typeAt10000Places, plain, &plain)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(typeAt10000Places, cpp, &cpp)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(edit20000Lines, plain, &plain)->Apply(once);
BENCHMARK_CAPTURE(edit20000Lines, cpp, &cpp)->Apply(once);
BENCHMARK_CAPTURE(replaceAMillion, plain, &plain, L"th")->Apply(once);
BENCHMARK_CAPTURE(replaceAMillion, cpp, &cpp, L"e")->Apply(once);

BENCHMARK_CAPTURE(replaceInOneLine, cpp, &cpp)->Apply(once);
BENCHMARK_CAPTURE(keyAfterLexingAll, cpp, &cpp)->Apply(once);
BENCHMARK_CAPTURE(spelling, cpp, &cpp)->Apply(once);
BENCHMARK_CAPTURE(search, literal, &plain, L"of the", LITERAL)->Apply(storageTimeOnly);
BENCHMARK_CAPTURE(search, literal_rare_start, &plain, L"#include", LITERAL)->Apply(storageTimeOnly);
BENCHMARK_CAPTURE(search, literal_any_case, &plain, L"Of The", LITERAL | IGNORECASE)->Apply(storageTimeOnly);
BENCHMARK_CAPTURE(search, regex_rare_start, &plain, L"\\d+%", 0)->Apply(storageTimeOnly);
BENCHMARK_CAPTURE(search, regex_words, &plain, L"\\b[a-z]+ing\\b", 0)->Apply(storageTimeOnly);
BENCHMARK_CAPTURE(search, regex_lines, &plain, L"^.*\\bof the\\b.*$", 0)->Apply(storageTimeOnly);
BENCHMARK_CAPTURE(search, regex_in_cpp, &cpp, L"\\w+\\(\\w*\\)", 0)->Apply(storageTimeOnly);
