// Runs every text command on texts that are large in some way, and prints those that hold the window up for longer than
// their bound. A time is that of the command and of the next frame together, in processor time of the main thread, so a
// busy machine does it little harm. The time by the clock stands beside it, since it also holds the waits for threads.
//
//     tools/with-desktop build/release/bench/slow_commands_bench [--all] [WORD ...]
//
// Only lines that would hold all the words are measured, such as "20,000 carets" close_tag. With --all, every line is
// printed.

#include "application/pane/group_area.h"
#include "application/window/file_replacer.h"
#include "application/window/window_find.h"
#include "bench/support/sample_text.h"
#include "px/application.h"
#include "tests/support/main_loop.h"
#include "tests/support/plugin_fixture.h"
#include "tests/support/value_literal.h"
#include "ui/model/command.h"
#include "ui/settings/value_conversion.h"
#include "zuradev/ui/text/editing/scoped_action.h"

#include <ctime>
#include <sstream>

namespace
{

constexpr size_t megabyte = 1'000'000;

// The selections

SelectionSet caret_at_end(const TextBuffer& text)
{
    return SelectionSet({ text.size(), text.size() });
}

SelectionSet caret_in_middle(const TextBuffer& text)
{
    return SelectionSet({ text.size() / 2, text.size() / 2 });
}

SelectionSet whole_text(const TextBuffer& text)
{
    return SelectionSet({ 0, text.size() });
}

template <int64_t count>
SelectionSet carets(const TextBuffer& text)
{
    SelectionSet spread;
    for (int64_t i = 0; i < count; i++)
        spread.add({ text.size() * i / count, text.size() * i / count });
    return spread;
}

template <int64_t count>
SelectionSet short_selections(const TextBuffer& text)
{
    SelectionSet spread;
    for (int64_t i = 0; i < count; i++)
        spread.add({ text.size() * i / count, text.size() * i / count + 3 });
    return spread;
}

SelectionSet caret_on_each_line(const TextBuffer& text)
{
    SelectionSet ends;
    const std::wstring all = text.str();
    for (size_t end = 0; (end = all.find(L'\n', end)) != all.npos; end++)
        ends.add({ int64_t(end), int64_t(end) });
    return ends;
}

// The texts

// JavaScript without line breaks and indentation, and so without line comments too.
std::string minified(size_t bytes)
{
    std::string text;
    std::istringstream lines(sample_javascript(bytes * 3 / 2));
    for (std::string line; text.size() < bytes && std::getline(lines, line);)
    {
        line.resize(std::min(line.find("//"), line.size()));
        text += line.substr(std::min(line.find_first_not_of(' '), line.size()));
    }
    return text;
}

std::string different_words(size_t bytes)
{
    std::string text;
    for (unsigned word = 1; text.size() < bytes; word++)
        text += "w" + std::to_string(word * 2654435761u) + (word % 10 == 0 ? '\n' : ' ');
    return text;
}

std::string digits(size_t bytes)
{
    std::string text;
    for (unsigned i = 0; text.size() < bytes; i++)
        text += std::to_string(i * 2654435761u >> 31) + (i % 125 == 124 ? '\n' : ',');
    return text;
}

std::string base64(size_t bytes)
{
    std::string text;
    for (unsigned i = 0; text.size() < bytes; i++)
        text += "ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789+/"[i * 2654435761u >> 26];
    return text;
}

std::string zeros(size_t bytes)
{
    return std::string(bytes, '0');
}

std::string three_letters(size_t)
{
    return "aaa b";
}

struct large_text
{
    std::string name; // whose extension decides on the grammar
    std::string (*make)(size_t bytes);
    size_t bytes;
    struct selection
    {
        std::string name;
        SelectionSet (*make)(const TextBuffer&);
        double bound_ms;
        std::string prepare = ""; // a command
    };
    std::vector<selection> selections;
};

const std::string wrap = R"(set_setting {"setting": "word_wrap", "value": true})";
const std::string snippet = R"(insert_snippet {"contents": "${1:a} $1 ${1/a/b/}"})";

const large_text texts[] = {
    { "2 MB.cpp",
      sample_cpp,
      2 * megabyte,
      { { "1 caret", caret_at_end, 16 },
        { "20,000 carets", carets<20'000>, 100 },
        { "20,000 snippets", carets<20'000>, 100, snippet } } },
    { "1.2 MB.cpp",
      sample_cpp,
      megabyte * 6 / 5,
      { { "1,000 carets", carets<1'000>, 100 },
        { "50,000 carets", carets<50'000>, 100 },
        { "50,000 snippets", carets<50'000>, 100, snippet } } },
    { "1.2 MB.html", sample_html, megabyte * 6 / 5, { { "20,000 carets", carets<20'000>, 100 } } },
    { "4 MB.cpp", sample_cpp, 4 * megabyte, { { "all selected", whole_text, 500 } } },
    { "20 MB.cpp",
      sample_cpp,
      20 * megabyte,
      { { "1 caret", caret_in_middle, 50 },
        { "a caret on each line", caret_on_each_line, 500 },
        { "all selected", whole_text, 500 } } },
    { "1 MB in a line.js",
      minified,
      megabyte,
      { { "1,000 selections", short_selections<1'000>, 100 }, { "5,000 selections", short_selections<5'000>, 100 } } },
    { "5 MB in a line.js",
      minified,
      5 * megabyte,
      { { "1 caret", caret_at_end, 16 },
        { "1,000 selections", short_selections<1'000>, 500 },
        { "5,000 selections", short_selections<5'000>, 500 },
        { "5,000 carets", carets<5'000>, 500 },
        { "1 wrapped caret", caret_at_end, 100, wrap },
        { "1,000 wrapped carets", carets<1'000>, 500, wrap },
        { "5,000 wrapped carets", carets<5'000>, 500, wrap } } },
    { "20 KB of digits.csv", digits, 20'000, {} },
    { "100 KB of digits.csv",
      digits,
      100'000,
      { { "1,000 carets", carets<1'000>, 100 }, { "5,000 carets", carets<5'000>, 100 } } },
    { "20 KB of base64.txt", base64, 20'000, {} },
    { "100 KB of base64.txt",
      base64,
      100'000,
      { { "1,000 carets", carets<1'000>, 100 }, { "5,000 carets", carets<5'000>, 100 } } },
    { "1 MB of base64.txt",
      base64,
      megabyte,
      { { "1,000 carets", carets<1'000>, 100 }, { "5,000 carets", carets<5'000>, 100 } } },
    { "10,000 zeros.txt", zeros, 10'000, {} },
    { "50,000 zeros.txt", zeros, 50'000, {} },
    { "20 KB of C++.cpp", sample_cpp, 20'000, {} },
    { "80 KB of C++.cpp", sample_cpp, 80'000, {} },
    { "20 MB.txt", sample_english, 20 * megabyte, { { "all selected", whole_text, 500 } } },
    { "100 MB.txt",
      sample_english,
      100 * megabyte,
      { { "1 caret", caret_at_end, 50 }, { "all selected", whole_text, 500 } } },
    { "10 MB of different words.txt", different_words, 10 * megabyte, {} },
    { "three letters.txt", three_letters, 0, {} },
};

// The commands

// What the key map lacks.
const char further_commands[] = R"([
    {'command': 'insert', 'args': {'characters': 'x'}},
    {'command': 'overwrite', 'args': {'characters': 'x'}},
    {'command': 'title_case'}, {'command': 'swap_case'}, {'command': 'reindent'},
    {'command': 'move', 'args': {'by': 'stops', 'word_begin': true, 'empty_line': true, 'forward': true}},
    {'command': 'move', 'args': {'by': 'stops', 'word_begin': true, 'empty_line': true, 'forward': false}},
    {'command': 'move', 'args': {'by': 'line_boundaries', 'forward': true}},
    {'command': 'move', 'args': {'by': 'wholelines', 'forward': true}},
    {'command': 'move_to', 'args': {'to': 'hardbol'}}, {'command': 'move_to', 'args': {'to': 'hardeol'}},
    {'command': 'expand_selection', 'args': {'to': 'word'}},
    {'command': 'set_file_type', 'args': {'syntax': 'Packages/C++/C.tmLanguage'}}
])";

struct measured_command
{
    std::string name, text;
};

bool is_measured(const std::string& name, zuradev_text_control& control)
{
    // The first waits for the user. The second puts all that thousands of carets have deleted at each of them.
    if (name == "context_menu" || name == "yank")
        return false;
    const auto begins_with = [&](const char* prefix) { return name.starts_with(prefix); };
    return control.find_command(name) || begins_with("find_") || begins_with("replace_") || begins_with("slurp_");
}

std::vector<measured_command> commands_for(plugin_fixture& f, zuradev_text_control& control)
{
    std::string key_map;
    value bindings;
    if (!read_file((f.services.folder / "Default/Default.corvane-keymap").c_str(), &key_map, megabyte) ||
        !parse_value(key_map, &bindings))
        throw std::runtime_error("cannot read the key map");
    value_array entries = bindings.as_vector();
    std::ranges::copy(parsed(further_commands).as_vector(), std::back_inserter(entries));

    std::vector<measured_command> commands;
    for (const value& entry : entries)
    {
        std::string name;
        const value* args = nullptr;
        get_child(entry, "command", &name);
        get_child(entry, "args", &args);
        const std::string text = make_command_string(name, args ? *args : value());
        if (is_measured(name, control) && std::ranges::find(commands, text, &measured_command::text) == commands.end())
            commands.push_back({ name, text });
    }
    return commands;
}

// What takes more than a command

struct gesture
{
    std::string text; // how the names of its texts end
    std::string name;
    double bound_ms;
    void (*prepare)(plugin_fixture&);
    void (*perform)(plugin_fixture&);
};

void nothing(plugin_fixture&) {}

template <char... letters>
void type(plugin_fixture& f)
{
    f.shown.type(std::string{ letters... });
}

template <const char* command>
void run(plugin_fixture& f)
{
    f.shown.run(command);
}

template <const wchar_t* text>
void look_for(plugin_fixture& f)
{
    f.editor->finder().state.regex.set(false);
    f.editor->finder().state.find_string.set(text);
}

template <const wchar_t* pattern>
void look_for_regex(plugin_fixture& f)
{
    look_for<pattern>(f);
    f.editor->finder().state.regex.set(true);
}

TextBufferView& shown_view(plugin_fixture& f)
{
    return *f.editor->get_selected_sheet(false)->get_view();
}

template <bool regex>
void open_find_panel(plugin_fixture& f)
{
    f.editor->finder().state.find_string.set(L"");
    f.editor->finder().state.regex.set(regex);
    f.shown.run("show_panel {'panel': 'find'}");
}

// Until the matches are marked, or the search has been given up.
template <const char* text>
void find_as_typed(plugin_fixture& f)
{
    f.shown.type(text);
    (void)run_until([&] { return shown_view(f).selection()->findAuxSelection("find"); }, std::chrono::seconds(5));
}

template <int files>
void open_files(plugin_fixture& f)
{
    const SP<sheet> shown = f.editor->get_selected_sheet(false);
    for (int i = 0; i < files; i++)
    {
        f.editor->groups().open_batch();
        f.editor->open_file(f.files.write("opened/" + std::to_string(i) + ".txt", "one cat\n"), FileEncoding::Undefined,
                            -1, 0);
    }
    finish_reading(*f.editor);
    f.editor->select_sheet(shown.get());
}

template <int files>
void prepare_replacing(plugin_fixture& f)
{
    for (int i = 0; i < files; i++)
        f.files.write("replaced/" + std::to_string(files) + "/" + std::to_string(i) + ".txt", "one cat\n");
    f.shown.key("ctrl+shift+f");
    f.shown.key("tab");
    f.shown.key("ctrl+a");
    f.shown.type("replaced/" + std::to_string(files));
    f.editor->finder().state.find_string.set(L"cat");
    f.editor->finder().state.replace_string.set(L"dog");
    f.dialogs.answers = { "ok" };
}

void replace_in_files(plugin_fixture& f)
{
    const file_replacer& job = f.editor->replacer();
    f.shown.run("replace_in_files");
    if (!run_until([&] { return job.is_running(); }) ||
        !run_until([&] { return !job.is_running(); }, std::chrono::minutes(10)))
        std::puts("the replacement has not come to its end");
}

template <int files>
void change_files(plugin_fixture& f)
{
    open_files<files>(f);
    for (sheet* const each : f.editor->get_sheets())
    {
        const ScopedAction action("", SP(&each->get_buffer()));
        each->get_buffer().insertCharacters(0, L"x");
    }
    drain_main_queue();
}

// With the news of each file.
void save_all(plugin_fixture& f)
{
    f.shown.run("save_all");
    drain_main_queue();
}

void search_as_typed(plugin_fixture& f)
{
    f.shown.run("show_panel {'panel': 'incremental_find'}");
    f.shown.type("qx");
}

void check_spelling(plugin_fixture& f)
{
    f.shown.run("toggle_setting {'setting': 'spell_check'}");
    (void)run_until([&] { return f.editor->get_selected_sheet(false)->get_buffer().countMisspelledWords() > 0; });
}

void copy_everything(plugin_fixture& f)
{
    f.shown.run("select_all");
    f.shown.run("copy");
    f.shown.run("move_to {'to': 'eof'}");
}

void set_bookmarks(plugin_fixture& f)
{
    TextBufferView& view = *f.editor->get_selected_sheet(false)->get_view();
    view.selection()->auxSelection("bookmarks") = { .regions = carets<400'000>(*view.buffer()),
                                                    .flags = AuxSelection::Persistent | AuxSelection::Hidden };
}

void find_all_zeros(plugin_fixture& f)
{
    f.editor->finder().state.regex.set(false);
    f.editor->finder().state.find_string.set(L"0");
    f.shown.run("find_all");
}

void find_everything(plugin_fixture& f)
{
    f.shown.run("select_all");
    f.shown.run("find_under_expand");
}

void write_session(plugin_fixture& f)
{
    value_map session;
    f.editor->write_session(&session, edit_window::open_files_and_contents);
}

constexpr char find_previous[] = "find_prev", find_next[] = "find_next", find_all[] = "find_all",
               next_misspelling[] = "next_misspelling", complete[] = "auto_complete", paste[] = "paste",
               goto_line[] = "show_overlay {'overlay': 'goto_anything', 'text': ':'}",
               list_words[] = "show_overlay {'overlay': 'goto_anything', 'text': '#'}";
constexpr char close_others[] = "close_others_by_index";
constexpr char to_start[] = "move_to {'to': 'bof'}", select_word[] = "expand_selection {'to': 'word'}";
constexpr char zero[] = "0", letter[] = "a", calls[] = R"((\w+\s*)+\()";
constexpr wchar_t zero_text[] = L"0", zeros_text[] = L"00", possessive[] = L"a*+(?#x)|b", nested[] = LR"((\w+\s?)*;;;)",
                  repeated_words[] = LR"((\w+) (\w+) \1 \2)";
constexpr wchar_t missing_text[] = L"the qx", rare_text[] = L"zebra", frequent_text[] = L"the";

const gesture gestures[] = {
    { "digits.csv", "a 0 selected", 50, run<to_start>, run<select_word> },
    { "digits.csv", "0 typed into the find field", 50, open_find_panel<false>, find_as_typed<zero> },
    { "digits.csv", "find_all of 0", 50, look_for<zero_text>, run<find_all> },
    { "digits.csv", "a letter at every 0", 100, find_all_zeros, type<'x'> },
    { "base64.txt", "a typed into the find field", 50, open_find_panel<false>, find_as_typed<letter> },
    { "C++.cpp", "a pattern typed into the find field", 500, open_find_panel<true>, find_as_typed<calls> },
    { "zeros.txt", "find_prev of 00", 50, look_for<zeros_text>, run<find_previous> },
    { "three letters.txt", "find_next of a possessive pattern", 50, look_for_regex<possessive>, run<find_next> },
    { "three letters.txt", "open 1,000 files", 1'000, nothing, open_files<1'000> },
    { "three letters.txt", "close 1,000 tabs", 100, open_files<1'000>, run<close_others> },
    { "three letters.txt", "open 5,000 files", 5'000, nothing, open_files<5'000> },
    { "three letters.txt", "close 5,000 tabs", 500, open_files<5'000>, run<close_others> },
    { "three letters.txt", "replace in 200 files", 100, prepare_replacing<200>, replace_in_files },
    { "three letters.txt", "replace in 2,000 files", 1'000, prepare_replacing<2'000>, replace_in_files },
    { "three letters.txt", "save 200 changed files", 100, change_files<200>, save_all },
    { "three letters.txt", "save 2,000 changed files", 1'000, change_files<2'000>, save_all },
    { "0 MB.txt", "find_next of nested repeats", 500, look_for_regex<nested>, run<find_next> },
    { "0 MB.txt", "find_next of repeated words", 500, look_for_regex<repeated_words>, run<find_next> },
    { "0 MB.txt", "a session after all was looked for", 16, find_everything, write_session },
    { "20 MB.cpp", "everything pasted once more", 500, copy_everything, run<paste> },
    { "4 MB.cpp", "everything pasted once more", 500, copy_everything, run<paste> },
    { "0 MB.txt", "everything pasted once more", 500, copy_everything, run<paste> },
    { "0 MB.txt", "goto line, a digit", 50, run<goto_line>, type<'9'> },
    { "100 MB.txt", "find_prev, no match", 50, look_for<missing_text>, run<find_previous> },
    { "100 MB.txt", "find_next, no match", 50, look_for<missing_text>, run<find_next> },
    { "100 MB.txt", "find_all, no match", 50, look_for<missing_text>, run<find_all> },
    { "100 MB.txt", "find_all, some matches", 50, look_for<rare_text>, run<find_all> },
    { "100 MB.txt", "find_all, many matches", 500, look_for<frequent_text>, run<find_all> },
    { "100 MB.txt", "a letter of a search as typed", 50, search_as_typed, type<'x'> },
    { "100 MB.txt", "a word to complete", 16, type<'w', 'o'>, run<complete> },
    { "100 MB.txt", "goto word", 50, nothing, run<list_words> },
    { "100 MB.txt", "goto word, a letter", 50, run<list_words>, type<'w'> },
    { "100 MB.txt", "next misspelling", 50, check_spelling, run<next_misspelling> },
    { "10 MB of different words.txt", "a word to complete", 16, type<'w', '1'>, run<complete> },
    { "10 MB of different words.txt", "goto word", 50, nothing, run<list_words> },
    { "10 MB of different words.txt", "goto word, a letter", 50, run<list_words>, type<'7'> },
    { "10 MB of different words.txt", "400,000 bookmarks in a session", 16, set_bookmarks, write_session },
};

// The measuring

class stopwatch
{
public:
    double processor_ms() const { return now(CLOCK_THREAD_CPUTIME_ID) - processor_start; }
    double wall_ms() const { return now(CLOCK_MONOTONIC) - start; }

private:
    static double now(clockid_t clock)
    {
        timespec time{};
        clock_gettime(clock, &time);
        return double(time.tv_sec) * 1e3 + double(time.tv_nsec) / 1e6;
    }

    const double processor_start = now(CLOCK_THREAD_CPUTIME_ID);
    const double start = now(CLOCK_MONOTONIC);
};

class bench
{
public:
    explicit bench(std::vector<std::string> words) : words(std::move(words))
    {
        print_all = std::erase(this->words, "--all") > 0;
    }

    void measure(const large_text& text)
    {
        plugin_fixture f({ "C++", "HTML", "JavaScript", "Language - English" });
        const std::vector<measured_command> commands = commands_for(f, *f.open("small.txt")->get_view()->control);
        SP<text_sheet> sheet; // made when a line of it is to be measured
        const auto control = [&]() -> zuradev_text_control& {
            if (!sheet)
                sheet = open(f, text);
            return *sheet->get_view()->control;
        };
        for (const large_text::selection& selection : text.selections)
            for (const measured_command& command : commands)
                if (const std::string line = text.name + ", " + selection.name + ": " + command.text; is_wanted(line))
                    measure(f, control(), line, selection, command);
        for (const gesture& each : gestures)
            if (const std::string line = text.name + ": " + each.name;
                text.name.ends_with(each.text) && is_wanted(line))
                measure(f, control(), line, each);
    }

private:
    bool is_wanted(const std::string& line) const
    {
        return std::ranges::all_of(words, [&](const std::string& word) { return line.find(word) != line.npos; });
    }

    static SP<text_sheet> open(plugin_fixture& f, const large_text& text)
    {
        SP<text_sheet> sheet = f.open(text.name, text.make(text.bytes));
        sheet->get_buffer().syntaxName(sheet->get_buffer().size());
        f.shown.paint();
        return sheet;
    }

    void measure(plugin_fixture& f, zuradev_text_control& control, const std::string& line, const gesture& measured)
    {
        control.view->mutableSelectionSet() = caret_at_end(*control.buffer());
        measured.prepare(f);
        f.shown.paint();
        const stopwatch watch;
        measured.perform(f);
        f.shown.paint();
        report(line, watch, measured.bound_ms);
        f.shown.run("hide_auto_complete");
        f.shown.run("hide_overlay");
        f.shown.run("hide_panel");
        while (control.buffer()->canUndo())
            control.buffer()->undo();
    }

    void measure(plugin_fixture& f, zuradev_text_control& control, const std::string& line,
                 const large_text::selection& selection, const measured_command& command)
    {
        TextBuffer& buffer = *control.buffer();
        const SelectionSet selected = selection.make(buffer);
        if (command.name.starts_with("paste"))
        {
            // All that many carets copy, or a long line, would not fit into the memory when pasted at each of them.
            control.view->mutableSelectionSet() = SelectionSet({ 0, 3 });
            f.shown.run("copy");
        }
        control.view->mutableSelectionSet() = selected;
        if (!selection.prepare.empty())
            f.shown.run(selection.prepare);
        f.shown.paint();

        const auto time = [&](const std::string& label, const std::string& run) {
            const stopwatch watch;
            f.shown.run(run);
            f.shown.paint();
            report(label, watch, selection.bound_ms);
        };
        const uint32_t edits = buffer.editCount();
        time(line, command.text);
        f.shown.run("hide_auto_complete");
        if (command.name.starts_with("toggle_"))
            f.shown.run(command.text);
        if (buffer.editCount() != edits)
        {
            time(line + ", undo", "undo");
            time(line + ", redo", "redo");
        }
        while (buffer.canUndo())
            buffer.undo();
        buffer.clearUndoStack();
    }

    void report(const std::string& line, const stopwatch& watch, double bound)
    {
        const double processor = watch.processor_ms(), wall = watch.wall_ms();
        if (processor > bound || print_all)
            std::printf("%6.0f ms, %6.0f by the clock (%3.0f)  %s\n", processor, wall, bound, line.c_str());
        std::fflush(stdout);
    }

    std::vector<std::string> words;
    bool print_all;
};

} // namespace

int main(int argc, char** argv)
{
    if (!px_init("Benchmark", "", 0, nullptr, nullptr))
        return std::puts("there is no display"), 1;
    bench all({ argv + 1, argv + argc });
    for (const large_text& text : texts)
        all.measure(text);
}
