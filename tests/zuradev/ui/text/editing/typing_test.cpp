#include "tests/zuradev/ui/text/editing/editing_table.h"
#include "zuradev/ui/text/editing/deleting.h"
#include "zuradev/ui/text/editing/indent_lines.h"
#include "zuradev/ui/text/editing/join_lines.h"
#include "zuradev/ui/text/editing/undo_redo.h"

namespace
{

const Operation backspace = with(leftDeleteCharacters, true);

class Typing : public testing::Test
{
    engine_fixture engine;
};

TEST_F(Typing, ReplacesEverySelection)
{
    const auto paste = [](View view) { rawInsertCharacters(view, view->selectionSet(), L"x\ny"); };
    expectEdits({
        { "a|b|c", { type(L"xy") }, "axy|bxy|c" },
        { "«ab»c»de«", { type(L"x") }, "x|cx|" },
        { "«ab»«cd»", { type(L"x") }, "x|x|" },
        { "«ab»«cd»e", { type(L"") }, "|e" },
        { "a|bcd\n", { with(overwriteAndDecodeCharacters, L"xy") }, "axy|d\n" },
        { "a|bc\nd", { with(overwriteAndDecodeCharacters, L"xyz") }, "axyz|\nd" },
        { "«a»bc", { with(overwriteAndDecodeCharacters, L"xy") }, "xy|bc" },
        { "  «a» |", { paste }, "  x\ny| x\ny|" },
        { "|abcd", { with(rawInsertCharacters, SelectionSet({ 1, 3 }), L"xyz") }, "|axyzd" },
        { "|ab", { with(rawInsertCharacters, SelectionSet({ 9, 9 }), L"x") }, "|abx" },
        { "a»bc«d|", { with(replaceCharacters, SelectionRegion(3, 1), L"xyz") }, "a«xyz»d|" },
        { "abc|d", { with(replaceCharacters, SelectionRegion(0, 2), L"x") }, "xc|d" },
        { "|ab", { with(replaceCharacters, SelectionRegion(1, 99), L"x") }, "|ax" },
    });
}

TEST_F(Typing, Deletes)
{
    expectEdits({
        { "ab|c|d", { backspace }, "a|d" },
        { "|ab|", { backspace }, "|a|" },
        { "|ab|", { rightDeleteCharacters }, "|b|" },
        { "a|b«c»d", { backspace }, "a|b|d" },
        { "a|b«c»d", { rightDeleteCharacters }, "a|b|d" },
        { "a|b«c»d", { deleteCharacters }, "a|b|d" },
        { "abcd|e", { fold(1, 4), backspace }, "a|e" },
        { "a|bcde", { fold(1, 4), rightDeleteCharacters }, "a|e" },
        { "xab|cd|e", { fold(2, 5), backspace }, "x|e" },
        { "      |", { backspace }, "     |" },
    });
    expectEdits(
        {
            { "      |a", { backspace }, "    |a" },
            { "x\n    |a", { backspace }, "x\n|a" },
            { "x\n|a", { backspace }, "x|a" },
            { "\t |", { backspace }, "\t|" },
            { "\t|", { backspace }, "|" },
            { "  |  |a", { backspace }, "|a" },
            { "    |\na   |", { backspace }, "   |\na  |" },
            { "    |", { with(leftDeleteCharacters, false) }, "   |" },
        },
        "{'translate_tabs_to_spaces': true}");
}

TEST_F(Typing, JoinsLines)
{
    expectEdits({
        { "a|b  \n\t cd", { joinLines }, "ab |cd" },
        { "f|(\n  x)", { joinLines }, "f(|x)" },
        { "a|\n\nb", { joinLines }, "a|\nb" },
        { "|\nb", { joinLines }, "|b" },
        { "a\nb|c", { joinLines }, "a\nbc|" },
        { "«a\n b»\nc\nd", { joinLines }, "«a b» c\nd" },
        { "|a|\nb\n|c\nd", { joinLines }, "a |b\nc |d" },
    });
}

TEST_F(Typing, OpensAFoldBeforeItsLinesAreEdited)
{
    const Operation in = with(indent, L"\t"), inOrder = with(reindent, true, false);
    const struct
    {
        const char* before;
        SelectionRegion fold;
        Operation edit;
        const char* after;
        bool isOpened;
    } cases[] = {
        { "a {|\n\tb\n}\nc", { 3, 8 }, in, "\ta {|\n\tb\n}\nc", true },
        { "a {\n\tb\n}|\nc", { 3, 8 }, in, "a {\n\tb\n\t}|\nc", true },
        { "«a {\n\tb\n}\n»c", { 3, 8 }, unindent, "«a {\nb\n}\n»c", true },
        { "a {\n\tb\n \t|\nc", { 3, 9 }, inOrder, "a {\n\tb\n\t|\nc", true },
        { "a {|\n\tb\n}\nc", { 3, 8 }, joinLines, "a {|b\n}\nc", true },
        { "a {\n\tb\n}|\nc", { 3, 8 }, joinLines, "a {\n\tb\n} |c", true },
        { "«a\n»b {\n}", { 5, 7 }, in, "\t«a\n»b {\n}", false },
        { "a {\n}\n|b", { 3, 5 }, in, "a {\n}\n\t|b", false },
        { "a {b}|", { 3, 4 }, in, "\ta {b}|", false },
        { "a {\n\tb\n\t|\nc", { 3, 8 }, inOrder, "a {\n\tb\n\t|\nc", false },
    };
    for (const auto& c : cases)
    {
        view_fixture f(c.before);
        f.view->fold(c.fold);
        run(f, { c.edit });
        EXPECT_EQ(f.marked(), c.after);
        EXPECT_EQ(f.view->foldedRegions().empty(), c.isOpened) << c.before;
    }
}

TEST_F(Typing, KeepsACaretInSightWhereAFoldOpens)
{
    std::string lines = "\n"; // more than the view has
    while (lines.size() < 30)
        lines += "x\n";
    const struct
    {
        std::string before;
        Operation edit;
        double top;
    } cases[] = {
        { "«(" + lines + "»", joinLines, 0 },
        { "«(" + lines + rowsOfDigits(20) + "»", joinLines, 0 },
        { "(" + lines + " \t|", with(reindent, true, false), 160 - 90 },
    };
    for (const auto& c : cases)
    {
        view_fixture f(c.before);
        run(f, { fold(1, 1 + int64_t(lines.size())), c.edit });
        EXPECT_TRUE(f.view->foldedRegions().empty()) << c.before;
        EXPECT_EQ(f.view->translation(), (point{ 0, c.top })) << c.before;
    }
}

TEST_F(Typing, IsOneStepOfUndoThatComesBackIntoSight)
{
    view_fixture f(rowsOfDigits(50) + "«a»|" + rowsOfDigits(50));
    {
        const ScopedAction outer("outer", f.buffer);
        insertAndDecodeCharacters(f.view, L"x\ny");
        undo(f.view); // not inside an action
    }
    EXPECT_EQ(f.buffer->lastCommand().command, "outer");
    const std::string typed = f.marked();

    f.view->setTranslation({}, false);
    undo(f.view);
    EXPECT_FALSE(f.buffer->canUndo());
    EXPECT_EQ(f.view->translation().y, 500 - 45);
    redo(f.view);
    EXPECT_EQ(f.marked(), typed);
}

TEST_F(Typing, LeavesNoTraceWhenNothingChanges)
{
    view_fixture f("|ab");
    run(f, { type(L""), backspace, with(replaceCharacters, SelectionRegion(1, 1), L"") });
    EXPECT_FALSE(f.buffer->isDirty());
    EXPECT_FALSE(f.buffer->canSoftUndo());
}

} // namespace
