// Searches that nobody can foresee the length of, each in a smaller and in a larger text. Prints for how long the
// window was held up at a stretch, when the search came to its end, and what the status bar says by then.
//
//     tools/with-desktop build/release/bench/slow_searches_bench [WORD ...]
//
// Only lines that hold all the words are measured.

#include "application/window/window_find.h"
#include "base/clock.h"
#include "bench/support/sample_text.h"
#include "px/application.h"
#include "tests/support/main_loop.h"
#include "tests/support/plugin_fixture.h"
#include "zuradev/core/notification_manager.h"
#include "zuradev/core/wide_string.h"

namespace
{

constexpr size_t kilobyte = 1'000, megabyte = 1'000'000;

std::string zeros(size_t bytes)
{
    return std::string(bytes, '0');
}

std::string csv_lines(size_t bytes)
{
    std::string text;
    while (text.size() < bytes)
        text += (text.size() + 2) % 250 == 0 ? "0\n" : text.size() % 4 == 0 ? "0," : "1,";
    return text;
}

std::string log_lines(size_t bytes)
{
    std::string text;
    for (unsigned line = 1; text.size() < bytes; ++line)
        text += "2026-03-01 12:00:00 worker " + std::to_string(line % 97) + " has served request " +
                std::to_string(line * 2654435761u) + " in " + std::to_string(line % 1009) + " ms\n";
    return text;
}

struct slow_search
{
    const char* name;
    std::string (*make)(size_t bytes);
    size_t bytes[2];
    const wchar_t* text;
    bool is_regex;
    const char* command;
};

constexpr char next[] = "find_next", previous[] = "find_prev", all[] = "find_all", replace_all[] = "replace_all",
               select_and_expand[] = "find_under_expand", as_typed[] = "";

const slow_search searches[] = {
    { "zeros in a line", zeros, { 50 * kilobyte, 5 * megabyte }, L"00", false, previous },
    { "zeros in a line", zeros, { 50 * kilobyte, 5 * megabyte }, L"00", false, next },
    { "CSV", csv_lines, { 100 * kilobyte, 10 * megabyte }, L"0,1", false, previous },
    { "log", log_lines, { 10 * megabyte, 100 * megabyte }, L"(\\w+\\s?)*;;;", true, next },
    { "log", log_lines, { 10 * megabyte, 100 * megabyte }, L"(\\w+\\s?)*;;;", true, replace_all },
    { "log", log_lines, { 3 * megabyte, 30 * megabyte }, L"(\\w+) (\\w+) \\1 \\2", true, next },
    { "log", log_lines, { 3 * megabyte, 30 * megabyte }, L"(\\w+) (\\w+) \\1 \\2", true, all },
    { "log, all selected", log_lines, { 10 * megabyte, 100 * megabyte }, L"", false, select_and_expand },
    { "C++", sample_cpp, { 10 * kilobyte, 100 * kilobyte }, L"(\\w+\\s*)+\\(", true, as_typed },
};

class stopwatch
{
public:
    double ms() const { return std::chrono::duration<double, std::milli>(clock::now() - start).count(); }

private:
    using clock = std::chrono::steady_clock;

    const clock::time_point start = clock::now();
};

void perform(plugin_fixture& f, const slow_search& measured, double& longest)
{
    if (measured.command != as_typed)
    {
        f.shown.run(measured.command);
        return;
    }
    for (const wchar_t letter : std::wstring_view(measured.text))
    {
        const stopwatch key;
        f.shown.type(toUtf8(std::wstring(1, letter)));
        f.shown.paint();
        longest = std::max(longest, key.ms());
    }
}

void measure(const slow_search& measured, size_t bytes, const std::string& line)
{
    plugin_fixture f({ "C++", "Language - English" });
    const SP<text_sheet> sheet = f.open("text.txt", measured.make(bytes));
    find_state& state = f.editor->finder().state;
    state.regex.set(measured.is_regex);
    const int64_t end = sheet->get_buffer().size();
    sheet->get_view()->mutableSelectionSet() =
        SelectionSet(measured.command == select_and_expand ? SelectionRegion(0, end)
                     : measured.command == previous        ? SelectionRegion(end, end)
                                                           : SelectionRegion(0, 0));
    if (measured.command == as_typed)
        f.shown.run("show_panel {'panel': 'incremental_find'}");
    else
        state.find_string.set(measured.text);
    f.shown.paint();

    double longest = 0;
    const stopwatch whole;
    perform(f, measured, longest);
    f.shown.paint();
    if (measured.command != as_typed)
        longest = whole.ms();
    double last_turn = whole.ms();
    (void)run_until(
        [&] {
            longest = std::max(longest, whole.ms() - last_turn);
            last_turn = whole.ms();
            return !state.is_searching();
        },
        std::chrono::minutes(6));
    std::printf("%8.0f ms held, %8.0f ms in all  %s: %s\n", longest, whole.ms(), line.c_str(),
                toUtf8(NotificationManager::instance()->statusMessage()).c_str());
    std::fflush(stdout);
}

} // namespace

int main(int argc, char** argv)
{
    if (!px_init("Benchmark", "", 0, nullptr, nullptr))
        return std::puts("there is no display"), 1;
    const std::vector<std::string> words(argv + 1, argv + argc);
    for (const slow_search& each : searches)
        for (const size_t bytes : each.bytes)
        {
            const std::string line = std::string(each.name) + ", " + std::to_string(bytes / kilobyte) + " KB, " +
                                     (each.command == as_typed ? "typed" : each.command) + " " +
                                     toUtf8(std::wstring(each.text));
            if (std::ranges::all_of(words, [&](const std::string& word) { return line.find(word) != line.npos; }))
                measure(each, bytes, line);
        }
}
