#include "zuradev/ui/commands/clipboard.h"

#include "tests/zuradev/ui/commands/command_test.h"
#include "ui/control/function_command.h"
#include "zuradev/ui/commands/clipboard_record.h"
#include "zuradev/ui/control/view_setting.h"

#include <gmock/gmock.h>

namespace
{

using namespace std::string_literals;

class Clipboard : public desktop_test
{};

std::string clipboard_text()
{
    string_buffer text;
    px_copy_from_clipboard(px_clipboard_t::general, &text);
    return text.str();
}

TEST_F(Clipboard, TakesSelectionsOrTheLinesOfCarets)
{
    const struct
    {
        const char *before, *copied, *after, *status;
    } cases[] = {
        { "«a» b| «é»", "a\né", "| b| |", "Cut 3 characters" },
        { "a«b»", "b", "a|", "Cut 1 character" },
        { "a|b|c\nd", "abc\n", "|d", "Cut 4 characters" },
        { "a|b\nx\nc|d", "ab\n\ncd\n", "|x\n|", "Cut 7 characters" },
        { "|", "\n", "|", "Cut 1 character" },
    };
    command_fixture f;
    for (const auto& c : cases)
    {
        f.expect({ { c.before, { "cut" }, c.after } });
        EXPECT_EQ(clipboard_text(), c.copied);
        EXPECT_EQ(f.status(), c.status);
    }

    f.reset("a|\n\tb\n");
    f.view->fold({ 1, 4 });
    f["cut"].run();
    EXPECT_EQ(f.marked(), "|") << "the block that is folded into the line goes with it";
    EXPECT_EQ(clipboard_text(), "a\n\tb\n");

    f.set("{'copy_with_empty_selection': false}");
    EXPECT_FALSE(f["cut"].enabled());

    f.buffer->insertCharacters(0, std::wstring{ 'a', wchar_t(0xD800), 'b' });
    f["select_all"].run();
    EXPECT_TRUE(f["copy"].enabled());
    f["copy"].run();
    EXPECT_EQ(clipboard_text(), "a\uFFFDb");
}

TEST_F(Clipboard, PastesByHowTheTextWasCopied)
{
    const struct
    {
        const char *source, *command, *before, *after;
    } cases[] = {
        { "«a\nb»", "paste", "x«y»z", "xa\nb|z" },
        { "li|ne", "paste", "x\ny«z»", "x\nline\ny«z»" },
        { "li|ne", "paste", "a|b|c|", "line\nline\nline\na|b|c|" },
        { "li|ne", "paste", "a|\nb|", "line\na|\nline\nb|" },
        { "o|ne\nt|wo\nt|hree", "paste", "a|\nb|\nc|", "one\na|\ntwo\nb|\nthree\nc|" },
        { "o|ne\nt|wo", "paste", "|", "one\n\ntwo\n|" },
        { "o|ne\n|", "paste", "a|\n|", "one\na|\n|" },
        { "«1»,«2»,«3»", "paste", "«a»«b» |", "1|2| 3|" },
        { "«foo» «bar\n»x", "paste", "|,|", "foo|,bar\n|" },
        { "«1\n2\n»", "paste", "| |", "1| 2|" },
        { "«1\n2\n»", "paste", "| | |", "1\n2\n| 1\n2\n| 1\n2\n|" },
        { "«        a\n            b»", "paste_and_indent", "    |", "    a\n        b|" },
        { "        «a\n\n            b\n»", "paste_and_indent", "    «x»", "    a\n\n        b\n|" },
        { "«  a\n   b»", "paste_and_indent", "x|", "x  a\n   b|" },
        { "«a\n b»", "paste_and_indent", "  x\n|", "  x\n  a\n   b|" },
    };
    command_fixture f;
    for (const auto& c : cases)
    {
        f.reset(c.source);
        f["copy"].run();
        f.expect({ { c.before, { c.command }, c.after }, { c.before, { c.command, "undo" }, c.before } });
    }

    f.reset("x\na\n\tb|\n");
    f.view->fold({ 3, 6 });
    f.run({ "copy", "paste" });
    EXPECT_EQ(f.marked(), "x\na\n\tb\na\n\tb|\n") << "above a line, never into the block that is folded into it";

    f.reset("a|\n\n\tb\nx\nc|\n");
    f.view->fold({ 1, 5 });
    f.run({ "cut", "paste" });
    EXPECT_EQ(f.marked(), "a\n\n\tb\n|x\nc\n|") << "each caret gets back what it had";
    f.reset("a|\n\n\tb\n");
    f.view->fold({ 1, 5 });
    f["copy"].run();
    f.expect({ { "x|\ny|", { "paste" }, "a\n\n\tb\nx|\na\n\n\tb\ny|" } });

    px_copy_to_clipboard(px_clipboard_t::general, "a\r\n\tb");
    px_copy_to_clipboard(px_clipboard_t::selection, "other");
    f.set("{'translate_tabs_to_spaces': true, 'tab_size': 2}");
    f.expect({ { "x|", { "paste" }, "xa\n  b|" }, { "x|", { "paste {'clipboard': 'selection'}" }, "xother|" } });
}

TEST_F(Clipboard, PutsTheWordsOfALineIntoAField)
{
    const struct
    {
        const char *source, *before, *after;
    } cases[] = {
        { "li|ne\nx", "«temp»", "line|" }, { "«1\n2\n»", "a«b»", "a1\n2\n|" }, // as selected
    };
    command_fixture f;
    f.set("{'is_widget': true}");
    for (const auto& c : cases)
    {
        f.reset(c.source);
        f["copy"].run();
        f.expect({ { c.before, { "paste" }, c.after } });
    }
}

TEST_F(Clipboard, DoesNotFillTheMemory)
{
    std::string carets;
    for (int i = 0; i < 3000; ++i)
        carets += "|\n";
    command_fixture f(carets);
    px_copy_to_clipboard(px_clipboard_t::general, std::string(100'000, 'a') + "\nb");
    f["paste"].run();
    EXPECT_EQ(f.marked(), carets);
    EXPECT_THAT(f.services.shown_errors(),
                testing::ElementsAre("Unable to paste: the clipboard's text at each of 3000 selections makes 300 MB."));
}

TEST_F(Clipboard, GivesAnEmptyDocumentItsLanguage)
{
    constexpr const char* c = "Packages/C++/C.tmLanguage";
    constexpr const char* plain = "Packages/Text/Plain text.tmLanguage";
    const struct
    {
        const char *before, *text, *copied_from, *syntax;
    } cases[] = {
        { "", "int", c, c },
        { "", "\n#!/usr/bin/python\n", c, "Packages/Python/Python.tmLanguage" },
        { "", "int", "Packages/No/Such.tmLanguage", plain },
        { "x", "int", c, plain },
    };
    command_fixture f("", "{'detect_indentation': true}", { "C++", "Python" });
    int detections = 0;
    scripted_handler::install(f.text.get()).add_commands = [&](command_list* commands) {
        add_command(commands, "detect_indentation", [&](const value&) { ++detections; });
    };
    for (const auto& [before, text, copied_from, syntax] : cases)
    {
        f.reset(before);
        f["set_file_type {'syntax': '"s + plain + "'}"].run();
        px_copy_to_clipboard(px_clipboard_t::general, text, clipboard_record::type,
                             clipboard_record{ .syntax = copied_from }.bytes());
        f["paste"].run();
        EXPECT_EQ(view_setting<std::string>(f.view, "syntax"), syntax) << text;
    }
    EXPECT_EQ(detections, 3);
}

TEST_F(Clipboard, LeavesAReadOnlyDocumentAlone)
{
    command_fixture f("a|b");
    f.buffer->setReadOnly(true);
    f.run({ "cut", "paste", "paste_and_indent" });
    EXPECT_EQ(f.marked(), "a|b");
    EXPECT_EQ(f.status(), "Copied 3 characters");
}

TEST(ClipboardRecord, IsReadAsFarAsItMakesSense)
{
    const clipboard_record whole{ true, "C", " \t" };
    EXPECT_EQ(whole.bytes(), "\2\0\0\0\1\1\0\0\0C\2\0\0\0 \t"s);

    const clipboard_record folded{ true, "C", "", { 3, 1 } };
    const std::pair<std::string, clipboard_record> cases[] = {
        { whole.bytes(), whole },
        { folded.bytes(), folded },
        { whole.bytes() + "\xff\xff\xff\x7f", {} },
        { whole.bytes().substr(0, 15), { true, "C", "" } },
        { whole.bytes().substr(0, 5), { true, "", "" } },
        { "\2\0"s, {} },
        { "\3\0\0\0\1"s, {} },
        { "\2\0\0\0\1\xff\xff\xff\x7f"s, {} },
        { clipboard_record{ false, "C", "rm " }.bytes(), { false, "C", "" } },
    };
    for (const auto& [bytes, record] : cases)
        EXPECT_EQ(clipboard_record::read(bytes), record) << testing::PrintToString(bytes);
}

} // namespace
