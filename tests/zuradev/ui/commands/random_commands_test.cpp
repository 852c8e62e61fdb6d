#include "tests/support/random_input.h"
#include "tests/zuradev/ui/commands/command_test.h"
#include "zuradev/ui/commands/macro.h"
#include "zuradev/ui/text/snippet/snippet_manager.h"

namespace
{

class RandomCommands : public desktop_test
{};

constexpr const char* text_pieces[] = {
    "a", "word", "fooBar", "é",  " ", "  ", "\t", "\n",  "\n", "\n\t",        "(",
    ")", "{",    "}",      "\"", "-", "$",  "if", "// ", "/*", "<a b=\"c\">", "</a>"
};

// The arguments that commands know, each with values that mean something. No sequence runs the recorded macro: one that
// came to run itself, and pasted at every caret, would double the text up to the limit of its depth.
const value_map known_arguments = parsed(R"({
    'by': ['characters', 'words', 'word_ends', 'word_boundaries', 'subwords', 'subword_ends', 'subword_boundaries',
           'stops', 'line_boundaries', 'lines', 'wholelines', 'pages', 'normal', 'columns'],
    'to': ['bol', 'eol', 'hardbol', 'hardeol', 'bof', 'eof', 'brackets', 'line', 'line_without_eol', 'word', 'scope',
           'tag', 'indentation'],
    'characters': ['x', '\n', ' ', '\t', '}', 'a\n b', ''],
    'contents': ['${1:a} $1 ${2:b}$0', '($1)${1/(.)/\\u$1/g}', '${1:x ${2:y}}\n\t$SELECTION', '${1/(/x/}', '${'],
    'commands': [[['left_delete'], ['undo'], ['repeat']], [['select_lines', {}], ['insert_best_completion', {'default': 'd'}]]],
    'setting': ['tab_size', 'word_wrap', 'wrap_width', 'translate_tabs_to_spaces', 'word_separators', 'auto_indent'],
    'value': [0, 3, true, false, 'a-', null],
    'syntax': ['Packages/C++/C.tmLanguage', 'Packages/Text/Plain text.tmLanguage'],
    'file': ['Packages/Default/Delete to BOL.corvane-macro', 'Packages/Default/Delete to EOL.corvane-macro'],
    'event': [{'x': 60, 'y': 10, 'button': 1}, {'x': 100, 'y': 50, 'button': 1}], 'additive': [true, false],
    'index': [-1, 0, 1], 'begin': [0, 3], 'end': [2, 9], 'amount': [1, -1.5], 'correction': ['c'], 'word': ['a'],
    'default': ['\t'], 'brackets': ['(', '<'], 'separators': ['', 'a'], 'type': ['Unix', 'CR'], 'clipboard': ['selection'],
    'forward': [true, false], 'extend': [true, false], 'exact': [true, false], 'force_outer': [true, false],
    'single_line': [true, false], 'force_indent': [true, false], 'disable_auto_insert': [true, false],
    'word_begin': [true, false], 'punct_end': [true, false], 'sub_word_end': [true, false], 'empty_line': [true, false]
})")
                                      .as_map();

const value_array odd_values =
    parsed("[null, true, -1, 2147483647, 9223372036854775807, -9223372036854775807, 1e300, -1e300, '', 'x', [], {}]")
        .as_vector();

value random_arguments(random_input& random)
{
    if (random.one_in(10))
        return random.pick(odd_values);
    value_map args;
    for (const auto& [key, meaningful] : known_arguments)
        if (!random.one_in(8))
            args[key] = random.pick(random.one_in(12) ? odd_values : meaningful.as_vector());
    return args;
}

// Without those that wait for the user.
command_list unattended_commands(zuradev_text_control* control)
{
    command_list commands;
    control->create_commands(&commands);
    std::erase_if(commands, [](const auto& c) {
        return c->name() == std::string_view("save_macro") || c->name() == std::string_view("context_menu");
    });
    return commands;
}

void select_anything(command_fixture& f, random_input& random, size_t regions)
{
    const auto position = [&] { return int64_t(random.below(size_t(f.buffer->size()) + 1)); };
    f.view->mutableSelectionSet().clear();
    for (; regions > 0; --regions)
    {
        const int64_t anchor = position();
        f.view->mutableSelectionSet().add({ anchor, random.one_in(3) ? position() : anchor });
    }
}

void start_document(command_fixture& f, random_input& random)
{
    std::string text;
    for (size_t n = random.below(30); n > 0; --n)
        text += random.pick(text_pieces);
    f.reset(text);

    const auto position = [&] { return int64_t(random.below(size_t(f.buffer->size()) + 1)); };
    select_anything(f, random, random.below(5));
    if (random.one_in(3))
        f.view->fold(SelectionRegion(position(), position()));
}

testing::AssertionResult in_order_within(const SelectionSet& regions, int64_t size)
{
    int64_t reached = 0;
    for (const SelectionRegion region : regions)
    {
        if (region.begin() < reached || region.end() > size)
            return testing::AssertionFailure() << region << " after " << reached << " in " << size;
        reached = region.end();
    }
    return testing::AssertionSuccess();
}

bool ends_in_sight(const SelectionSet& selection, const SelectionSet& folds)
{
    for (const SelectionRegion region : selection)
        for (const SelectionRegion fold : folds)
            for (const int64_t end : { region.a, region.b })
                if (fold.begin() < end && end < fold.end())
                    return false;
    return true;
}

TEST_F(RandomCommands, KeepTheDocumentSoundAndCanAllBeUndone)
{
    constexpr int steps = 40;
    constexpr int64_t max_size = 2000; // pasting at every caret grows a text fast

    random_input random(4);
    command_fixture f("", "{}", { "C++" });
    SnippetManager::instance()->attachSnippets({
        { L"1", makeSnippet({ .contents = L"if (${1:c})\n\t$0", .tabTrigger = L"if" }) },
        { L"2", makeSnippet({ .contents = L"other", .tabTrigger = L"if" }) },
        { L"3", makeSnippet({ .contents = L"${1:x}$1", .tabTrigger = L"$a" }) },
    });
    const command_list commands = unattended_commands(f.text.get());

    do
    {
        start_document(f, random);
        g_macro.clear();
        const std::wstring first_text = f.buffer->str();
        std::string story = f.marked();

        for (int step = 0; step < steps && f.buffer->size() < max_size; ++step)
        {
            command& chosen = *random.pick(commands);
            const value args = random_arguments(random);
            story += '\n' + make_command_string(chosen.name(), args);

            const bool read_only = random.one_in(10);
            const std::wstring before = f.buffer->str();
            f.buffer->setReadOnly(read_only);
            string_buffer caption;
            chosen.description(args, &caption);
            chosen.is_checked(args);
            if (chosen.is_enabled(args) || random.one_in(4))
                chosen.run(args);
            f.shown->end_drag();
            f.buffer->setReadOnly(false);

            ASSERT_TRUE(!read_only || f.buffer->str() == before) << story;
            ASSERT_EQ(f.buffer->actionDepth(), 0u) << story;
            ASSERT_TRUE(in_order_within(f.view->selectionSet(), f.buffer->size())) << story;
            ASSERT_TRUE(in_order_within(f.view->foldedRegions(), f.buffer->size())) << story;
            ASSERT_TRUE(ends_in_sight(f.view->selectionSet(), f.view->foldedRegions())) << story;
            if (random.one_in(8))
                f.shown.type(random.pick(text_pieces));
        }

        while (f.buffer->canUndo())
            f["undo"].run();
        ASSERT_EQ(f.buffer->str(), first_text) << story;
        ASSERT_TRUE(in_order_within(f.view->selectionSet(), f.buffer->size())) << story;
        f.text->hide_auto_complete_window();
        drain_main_queue();
    } while (random.has_time());
    g_macro.clear();
}

// What has been found out for one caret may serve the next.
TEST_F(RandomCommands, MoveEachOfManyCaretsAsIfAlone)
{
    const char* const motions[] = {
        "move {'by': 'characters'",
        "move {'by': 'words'",
        "move {'by': 'word_ends'",
        "move {'by': 'word_boundaries'",
        "move {'by': 'subwords'",
        "move {'by': 'subword_ends'",
        "move {'by': 'lines'",
        "move {'by': 'stops', 'word_begin': true, 'punct_end': true",
        "move_to {'to': 'bol'",
        "move_to {'to': 'eol'",
        "move_to {'to': 'hardeol'",
        "move_to {'to': 'brackets'",
        "expand_selection {'to': 'word'",
        "expand_selection {'to': 'line'",
        "expand_selection {'to': 'scope'",
        "expand_selection {'to': 'brackets'",
        "expand_selection {'to': 'indentation'",
    };
    random_input random;
    command_fixture f("", "{'syntax': 'Packages/C++/C.tmLanguage', 'wrap_width': 10}", { "C++" });
    do
    {
        f.set(random.one_in(2) ? "{'word_wrap': true}" : "{'word_wrap': false}");
        start_document(f, random);
        const SelectionSet folds = f.view->foldedRegions();
        select_anything(f, random, 2 + random.below(10));
        const SelectionSet carets = f.view->selectionSet();
        const std::string before = f.marked();

        const std::string motion = random.pick(motions) + std::string(", 'forward': ") +
                                   (random.one_in(2) ? "true" : "false") +
                                   ", 'extend': " + (random.one_in(2) ? "true}" : "false}");
        const auto moved = [&](const SelectionSet& from) {
            f.view->fold({ folds.begin(), folds.end() }); // showing a caret has unfolded what hid it
            f.view->mutableSelectionSet() = from;
            f[motion].run();
            return f.view->selectionSet();
        };
        SelectionSet expected;
        for (const SelectionRegion caret : carets)
            expected.addAll(moved(SelectionSet(caret)));
        ASSERT_EQ(moved(carets), expected) << motion << " from " << before;
    } while (random.has_time());
}

} // namespace
