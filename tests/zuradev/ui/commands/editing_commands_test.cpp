#include "px/clipboard.h"
#include "tests/zuradev/ui/commands/command_test.h"
#include "ui/control/function_command.h"
#include "zuradev/ui/control/widget_control.h"
#include "zuradev/ui/text/snippet/snippet_manager.h"

namespace
{

class TextCommands : public desktop_test
{};

TEST_F(TextCommands, TypeDeleteAndIndent)
{
    command_fixture f("", "{'translate_tabs_to_spaces': false}");
    f.expect({
        { "a| «b»", { "insert {'characters': 'é\\nx'}" }, "aé\nx| é\nx|" },
        { "|abc", { "overwrite {'characters': 'xy'}" }, "xy|c" },
        { "«a»", { "insert", "insert {'characters': 1}", "insert ['x']", "overwrite {}" }, "«a»" },
        { "ab|cd", { "left_delete {'ignored': 1}", "right_delete" }, "a|d" },
        { "«a\nb»", { "indent", "indent", "unindent" }, "\t«a\n\tb»" },
        { "a|\n  b", { "join_lines" }, "a |b" },
        { "a wrod|", { "correct_spelling {'begin': 2, 'end': 6, 'correction': 'word'}" }, "a word|" },
        { "|ab", { "correct_spelling {'begin': 1, 'end': 999, 'correction': 'x'}" }, "|ax" },
        { "a|", { "sequence {'commands': [['left_delete', null], 7, [], ['insert', {'characters': 'b'}]]}" }, "b|" },
    });

    f.reset("«a»");
    f.text->find_command("insert")->run(value_map{ { "characters", "\xff" } });
    EXPECT_EQ(f.marked(), "«a»");

    f.reset("|ab");
    f["toggle_overwrite"].run();
    f.shown.type("x");
    EXPECT_EQ(f.marked(), "x|b");
}

TEST_F(TextCommands, MoveByEveryUnit)
{
    command_fixture f;
    const std::pair<const char*, const char*> cases[] = {
        { "'characters'", "f|ooBar_x, baz\nnext" },
        { "'characters', 'extend': true", "«f»ooBar_x, baz\nnext" },
        { "'words'", "fooBar_x|, baz\nnext" },
        { "'wordends'", "fooBar_x|, baz\nnext" },
        { "'subwords'", "foo|Bar_x, baz\nnext" },
        { "'line_boundaries'", "fooBar_x, baz|\nnext" },
        { "'lines'", "fooBar_x, baz\n|next" },
        { "'wholelines'", "«fooBar_x, baz\n»next" },
        { "'stops', 'word_begin': true", "fooBar_x, |baz\nnext" },
        { "'stops', 'punct_end': true", "fooBar_x,| baz\nnext" },
        { "'stops', 'word_end': true, 'separators': 'B'", "foo|Bar_x, baz\nnext" },
        { "'stops', 'line_begin': true", "fooBar_x, baz\n|next" },
        { "'stops'", "fooBar_x, baz\nnext|" },
        { "'paragraphs'", "|fooBar_x, baz\nnext" },
    };
    for (const auto& [unit, after] : cases)
        f.expect({ { "|fooBar_x, baz\nnext", { std::string("move {'forward': true, 'by': ") + unit + "}" }, after } });

    f.expect({
        { "|ab cd", { "move {'by': 'words', 'forward': true}" }, "ab |cd" },
        { "|ab cd", { "move {'by': 'word_ends', 'forward': true}" }, "ab| cd" },
        { "ab cd|", { "move {'by': 'word_boundaries', 'forward': false}", "repeat" }, "ab |cd" },
        { "|ab", { "move {'by': 'characters'}" }, "|ab" },
        { "a|b",
          { "set_setting {'setting': 'move_to_limit_on_up_down', 'value': true}",
            "move {'by': 'lines', 'forward': true}" },
          "ab|" },
    });
    EXPECT_FALSE(f["move {'by': 'characters'}"].enabled());
    EXPECT_FALSE(f["move {'by': 'paragraphs', 'forward': true}"].enabled());
    EXPECT_TRUE(f["move {'by': 'lines', 'forward': false}"].enabled());
}

TEST_F(TextCommands, MoveToPlacesAndSelect)
{
    command_fixture f;
    f.expect({
        { "x\n  ab|c\ny", { "move_to {'to': 'bol'}" }, "x\n  |abc\ny" },
        { "x\n  ab|c\ny", { "move_to {'to': 'hardbol'}" }, "x\n|  abc\ny" },
        { "x\n  ab|c\ny", { "move_to {'to': 'eol'}" }, "x\n  abc|\ny" },
        { "x\n  ab|c\ny", { "move_to {'to': 'eof', 'extend': true}" }, "x\n  ab«c\ny»" },
        { "x\n  ab|c\ny", { "move_to {'to': 'bof'}" }, "|x\n  abc\ny" },
        { "(|ab)", { "move_to {'to': 'brackets'}" }, "(ab|)" },
        { "(|ab)", { "move_to {'to': 'brackets', 'force_outer': true}" }, "(ab)|" },
        { "a|b", { "move_to", "move_to {'to': 'BOF'}", "expand_selection {}", "select_lines", "scroll_lines" }, "a|b" },
        { "a|b c\nd", { "expand_selection {'to': 'word'}" }, "«ab» c\nd" },
        { "a|b c\nd", { "expand_selection {'to': 'line'}" }, "«ab c\n»d" },
        { "a|b c\nd", { "expand_selection {'to': 'line_without_eol'}" }, "«ab c»\nd" },
        { "[a(b|c)]", { "expand_selection {'to': 'brackets'}" }, "[a(«bc»)]" },
        { "[a(b|c)]", { "expand_selection {'to': 'brackets', 'brackets': ']'}" }, "[«a(bc)»]" },
        { "a|\nb\nc", { "select_lines {}" }, "a|\nb|\nc" },
        { "a\nb|\nc", { "select_lines {'forward': false}" }, "a|\nb|\nc" },
        { "a|\nb", { "select_all", "split_selection_into_lines" }, "«a»\n«b»" },
        { "a|\nb|", { "single_selection" }, "a|\nb" },
    });

    f.reset(std::string(200, '\n'));
    f["scroll_lines {'amount': -3}"].run();
    EXPECT_NEAR(f.view->translation().y, 3 * f.view->lineHeight(), 1);
    EXPECT_GT(f.view->selectionSet().front().b, 0);
}

TEST_F(TextCommands, InsertSnippetsAndWalkTheirFields)
{
    command_fixture f;
    SnippetManager::instance()->attachSnippets({ { L"Packages/a", makeSnippet({ .contents = L"named" }) } });
    f.expect({
        { "|", { "insert_snippet {'contents': '$who$platform$n.', 'who': 'I', 'platform': 'Linux', 'n': 1}" }, "I.|" },
        { "|", { "insert_snippet {'name': 'Packages/a', 'contents': 'given'}" }, "named|" },
        { "«a»", { "insert_snippet {'contents': '${1:broken'}", "insert_snippet {'name': 'none'}" }, "«a»" },
        { "|", { "insert_snippet {'contents': '${1:a} ${2:b} ${3:c}'}", "next_field" }, "a «b» c" },
        { "|", { "insert_snippet {'contents': '${1:a} ${2:b} ${3:c}'}", "next_field", "prev_field" }, "«a» b c" },
    });
    EXPECT_TRUE(f["clear_fields"].enabled());
    f["clear_fields"].run();
    EXPECT_FALSE(f["clear_fields"].enabled());
    EXPECT_FALSE(f["next_field"].enabled());
}

TEST_F(TextCommands, KeepNamedSetsOfBookmarksAndListThem)
{
    command_fixture f("a\nb|\nc");
    EXPECT_EQ(f["select_bookmark {'index': 0}"].caption(), "(No Bookmarks)");
    EXPECT_TRUE(f["select_bookmark {'index': 0}"].visible());
    EXPECT_FALSE(f["select_bookmark {'index': 0}"].enabled());
    EXPECT_FALSE(f["select_bookmark"].visible());

    f.run({ "toggle_bookmark", "move_to {'to': 'eof'}", "toggle_bookmark {'name': 'mark'}", "move_to {'to': 'bof'}" });
    EXPECT_EQ(f["select_bookmark {'index': 0}"].caption(), "Line 2");
    EXPECT_FALSE(f["select_bookmark {'index': 1}"].visible());
    EXPECT_FALSE(f["select_bookmark {'index': 0, 'platform': 'Windows'}"].visible());

    f.run({ "next_bookmark", "next_bookmark" });
    EXPECT_EQ(f.marked(), "a\nb|\nc");
    f.run({ "clear_bookmarks", "select_bookmark {'index': 0, 'name': 'mark'}", "select_all_bookmarks" });
    EXPECT_EQ(f.marked(), "a\nb\nc|");
}

TEST_F(TextCommands, VisitAndIgnoreMisspellings)
{
    command_fixture f("|good wrod good", "{'spell_check': true, 'dictionary': 'Packages/Language - English/en_US.dic'}",
                      { "Language - English" });
    ASSERT_TRUE(run_until([&] { return f["next_misspelling"].enabled(); }));
    f["next_misspelling"].run();
    EXPECT_EQ(f.marked(), "good «wrod» good");
    f["ignore_word {'word': 'wrod'}"].run();
    EXPECT_TRUE(run_until([&] { return !f["prev_misspelling"].enabled(); }));
}

TEST_F(TextCommands, FieldsHaveFewerAndOneLine)
{
    editing_services services;
    const auto field = make_sp<zuradev_widget_control>(text_control_init_data{ services.loader() }, false);
    for (const char* name : { "toggle_bookmark", "revert", "save_macro", "fold_tag_attributes", "set_file_type" })
        EXPECT_FALSE(field->find_command(name)) << name;
    for (const char* name : { "run_macro_file", "set_setting", "glue_marked_undo_groups" })
        EXPECT_TRUE(field->find_command(name)) << name;

    invocation(field.get(), "insert {'characters': 'one\\ntwo'}").run();
    px_copy_to_clipboard(px_clipboard_t::general, " three\r\nfour");
    invocation(field.get(), "paste").run();
    EXPECT_EQ(field->str(), L"one three");
    EXPECT_FALSE(invocation(field.get(), "move {'by': 'lines', 'forward': false}").enabled());
}

TEST_F(TextCommands, HideAPluginsOfTheSameNameAndCloseTheirGroupWhenOneThrows)
{
    command_fixture f("|");
    scripted_handler::install(f.text.get()).add_commands = [](command_list* commands) {
        for (const char* name : { "insert", "fail" })
            add_command(commands, name, [](const value&) { throw std::runtime_error("failed"); });
    };
    EXPECT_THROW(f["sequence {'commands': [['insert', {'characters': 'a'}], ['fail']]}"].run(), std::runtime_error);
    EXPECT_EQ(f.marked(), "a|");
    f["undo"].run();
    EXPECT_EQ(f.marked(), "|");
}

} // namespace
