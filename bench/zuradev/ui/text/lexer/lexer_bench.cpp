// Lexing with the shipped grammars on one thread, and the way from a grammar file to a lexer.
#include "bench/support/sample_text.h"
#include "tests/support/grammar_fixture.h"
#include "tests/zuradev/ui/text/lexer/grammar_xml.h"
#include "zuradev/core/wide_string.h"
#include "zuradev/ui/text/lexer/lex.h"
#include "zuradev/ui/text/syntax/new_syntax.h"
#include "zuradev/ui/text/syntax/syntax_manager.h"

#include <benchmark/benchmark.h>

#include <ctime>
#include <filesystem>
#include <malloc.h>
#include <numeric>

using zevur::usubstring;

namespace
{
constexpr size_t sampleBytes = 20'000'000;

const char* const cpp = "Packages/C++/C++.tmLanguage";
const char* const python = "Packages/Python/Python.tmLanguage";
const char* const plainText = "Packages/Text/Plain text.tmLanguage";

std::string grammarOf(const std::string& language)
{
    return "Packages/" + language + "/" + language + ".tmLanguage";
}

// The sizes that this thread asks of malloc are noted here while it is set.
thread_local std::vector<size_t>* allocations = nullptr;

template <class Work>
double cpuSeconds(Work work)
{
    std::clock_t start = std::clock();
    work();
    return double(std::clock() - start) / CLOCKS_PER_SEC;
}

std::vector<usubstring> linesOf(std::wstring_view text)
{
    std::vector<usubstring> lines;
    for (size_t start = 0; start < text.size(); start += lines.back().size())
        lines.push_back(text.substr(start, text.find('\n', start) + 1 - start));
    return lines;
}

size_t lexAll(Lexer& lexer, const std::vector<usubstring>& lines)
{
    static oniguruma::wcmatch match;
    static std::vector<TokenInfo> tokens;
    size_t count = 0;
    LexerState* state = lexer.initialState();
    for (usubstring line : lines)
    {
        state = lex(match, state, line, tokens);
        count += tokens.size();
        tokens.clear();
    }
    return count;
}

// The searches of lexAll, with no more around them than it takes to know the next one.
void searchAll(Lexer& lexer, const std::vector<usubstring>& lines)
{
    oniguruma::wcmatch match;
    int generation = 1 << 30; // far from those that lex has used
    LexerState* state = lexer.initialState();
    for (usubstring line : lines)
    {
        ++generation;
        usubstring found = line.substr(0, 0);
        for (int index; (index = state->context->matcher.search(match, generation, { found.end(), line.end() }, line,
                                                                found, lexer.captures)) >= 0;)
            state = state->after(state->context->matches[index], lexer.captures);
    }
}

void allocateAll(const std::vector<size_t>& sizes)
{
    for (size_t size : sizes)
    {
        void* block = std::malloc(size);
        benchmark::DoNotOptimize(block);
        std::free(block);
    }
}

// "state_%" is all that is neither matching nor allocation: states, scopes, and cutting tokens.
void Lex(benchmark::State& state, const std::string& grammar, std::string (*sample)(size_t))
{
    grammar_fixture grammars(package_fixture::all_shipped());
    Lexer& lexer = *grammars.syntax(grammar)->lexer;
    std::wstring text = fromUtf8(sample(sampleBytes));
    std::vector<usubstring> lines = linesOf(text);
    double cold = cpuSeconds([&] { lexAll(lexer, lines); });

    double total = 0, matching = 0;
    for (auto _ : state)
    {
        total += cpuSeconds([&] { lexAll(lexer, lines); });
        state.PauseTiming();
        matching += cpuSeconds([&] { searchAll(lexer, lines); });
        state.ResumeTiming();
    }

    std::vector<size_t> sizes;
    allocations = &sizes;
    size_t tokens = lexAll(lexer, lines);
    allocations = nullptr;
    double allocating = sizes.empty() ? 0 : cpuSeconds([&] { allocateAll(sizes); }) * state.iterations();

    state.counters["Mchars/s"] = text.size() * state.iterations() / total / 1e6;
    state.counters["first_pass_Mchars/s"] = text.size() / cold / 1e6;
    state.counters["chars/token"] = double(text.size()) / tokens;
    state.counters["bytes/line"] = std::accumulate(sizes.begin(), sizes.end(), 0.0) / lines.size();
    state.counters["matching_%"] = 100 * (matching - allocating) / total;
    state.counters["allocation_%"] = 100 * allocating / total;
    state.counters["state_%"] = 100 * (total - matching) / total;
}
BENCHMARK_CAPTURE(Lex, cpp, cpp, sample_cpp)->Unit(benchmark::kMillisecond)->Iterations(3);
BENCHMARK_CAPTURE(Lex, python, python, sample_python)->Unit(benchmark::kMillisecond)->Iterations(3);
BENCHMARK_CAPTURE(Lex, python_mixed_scripts, python, sample_mixed_scripts)
    ->Unit(benchmark::kMillisecond)
    ->Iterations(3);
BENCHMARK_CAPTURE(Lex, plain_text, plainText, sample_english)->Unit(benchmark::kMillisecond)->Iterations(3);
BENCHMARK_CAPTURE(Lex, javascript, grammarOf("JavaScript"), sample_javascript)
    ->Unit(benchmark::kMillisecond)
    ->Iterations(3);
BENCHMARK_CAPTURE(Lex, json, grammarOf("JSON"), sample_json)->Unit(benchmark::kMillisecond)->Iterations(3);
BENCHMARK_CAPTURE(Lex, css, grammarOf("CSS"), sample_css)->Unit(benchmark::kMillisecond)->Iterations(3);
BENCHMARK_CAPTURE(Lex, html, grammarOf("HTML"), sample_html)->Unit(benchmark::kMillisecond)->Iterations(3);
BENCHMARK_CAPTURE(Lex, php, grammarOf("PHP"), sample_php)->Unit(benchmark::kMillisecond)->Iterations(3);
BENCHMARK_CAPTURE(Lex, xml, grammarOf("XML"), sample_xml)->Unit(benchmark::kMillisecond)->Iterations(3);
BENCHMARK_CAPTURE(Lex, markdown, grammarOf("Markdown"), sample_markdown)->Unit(benchmark::kMillisecond)->Iterations(3);
BENCHMARK_CAPTURE(Lex, shell, grammarOf("ShellScript"), sample_shell)->Unit(benchmark::kMillisecond)->Iterations(3);
BENCHMARK_CAPTURE(Lex, makefile, grammarOf("Makefile"), sample_makefile)->Unit(benchmark::kMillisecond)->Iterations(3);

// The slowest of a number of lines of the greatest length, each of which opens something again and again.
void WorstLine(benchmark::State& state)
{
    grammar_fixture grammars(package_fixture::all_shipped());
    for (auto _ : state)
        for (const char* language :
             { "JavaScript", "JSON", "CSS", "HTML", "XML", "Markdown", "ShellScript", "Makefile" })
        {
            Lexer& lexer = *grammars.syntax(grammarOf(language))->lexer;
            double worst = 0;
            for (const wchar_t* piece :
                 { L"(", L"[{", L"<a ", L"\\\"", L"`${", L"$(", L"/[", L"a:", L"a=(", L"_a ", L" " })
            {
                std::wstring line;
                while (line.size() < maxLexedLineLength)
                    line += piece;
                line += L'\n';
                worst = std::max(worst, cpuSeconds([&] { lexAll(lexer, linesOf(line)); }));
            }
            state.counters[std::string(language) + "_ms"] = worst * 1e3;
        }
}
BENCHMARK(WorstLine)->Iterations(1)->Unit(benchmark::kMillisecond);

// From the XML to the rules, which includes writing the cache.
void ReadGrammarXml(benchmark::State& state, const char* grammar)
{
    grammar_fixture grammars({ "C++", "Python" });
    std::filesystem::path cache = zevur::FileManager::instance()->getRealPath(fromUtf8(grammar)) + L".cache";
    for (auto _ : state)
    {
        std::filesystem::remove(cache);
        readGrammarFile(fromUtf8(grammar));
    }
}
BENCHMARK_CAPTURE(ReadGrammarXml, cpp, cpp)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(ReadGrammarXml, python, python)->Unit(benchmark::kMillisecond);

void ReadGrammarCache(benchmark::State& state, const char* grammar)
{
    grammar_fixture grammars({ "C++", "Python" });
    readGrammarFile(fromUtf8(grammar));
    for (auto _ : state)
        readGrammarFile(fromUtf8(grammar));
}
BENCHMARK_CAPTURE(ReadGrammarCache, cpp, cpp)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(ReadGrammarCache, python, python)->Unit(benchmark::kMillisecond);

// Rules and texts on which time or memory could grow with the square of the length.
void lexOnce(benchmark::State& state, const std::string& rules, const std::wstring& text)
{
    grammar_fixture grammars;
    SP<NewSyntax> syntax = grammars.syntax(grammars.add_grammar("Hard", grammar_xml::grammar("s", rules)));
    size_t before = mallinfo2().uordblks;
    for (auto _ : state)
        lexAll(*syntax->lexer, linesOf(text));
    state.counters["megabytes"] = double(mallinfo2().uordblks - before) / 1e6;
}

void RunawayPattern(benchmark::State& state)
{
    lexOnce(state, grammar_xml::match("(?:\\w+\\s?)*;", "statement"), std::wstring(99'000, 'a') + L'\n');
}
BENCHMARK(RunawayPattern)->Iterations(1)->Unit(benchmark::kMillisecond);

// 400 KB of tags that differ in an attribute or, without one, in their names.
void NestedTags(benchmark::State& state, bool withAttribute)
{
    using namespace grammar_xml;
    std::wstring tags;
    for (int i = 0; tags.size() < 400'000; ++i)
    {
        std::wstring number = std::to_wstring(i), suffix = withAttribute ? L"" : number;
        std::wstring opening = withAttribute ? L" id=" + number : number;
        tags += L"<a" + opening + L"><b" + opening + L"></b" + suffix + L"></a" + suffix + L">\n";
    }
    lexOnce(state, range("<(\\w+)([^>]*)>", "</\\1>", "tag", patterns(include("$self"))), tags);
}
BENCHMARK_CAPTURE(NestedTags, attributes, true)->Iterations(1)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(NestedTags, names, false)->Iterations(1)->Unit(benchmark::kMillisecond);

// From the rules to the lexer.
void CompileGrammar(benchmark::State& state, const char* path)
{
    grammar_fixture grammars(package_fixture::all_shipped());
    std::unique_ptr<TextMateGrammar> grammar = readGrammarFile(fromUtf8(path));
    GrammarCache included;
    std::vector<GrammarDependency> dependencies;
    for (auto _ : state)
        compileLexerContexts(
            RawSyntax(*grammar, SyntaxManager::instance()->scopeMap(), included, dependencies).contexts);
}
BENCHMARK_CAPTURE(CompileGrammar, cpp, cpp)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(CompileGrammar, python, python)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(CompileGrammar, html, "Packages/HTML/HTML.tmLanguage")->Unit(benchmark::kMillisecond);
} // namespace

// Stands in front of the C library's, so that it sees the allocations of Oniguruma too.
extern "C" void* __libc_malloc(size_t size);
extern "C" void* malloc(size_t size)
{
    if (std::vector<size_t>* sizes = std::exchange(allocations, nullptr))
    {
        sizes->push_back(size);
        allocations = sizes;
    }
    return __libc_malloc(size);
}
