#include "zuradev/ui/text/snippet/snippet_insertion.h"

#include "tests/zuradev/ui/text/editing/editing_table.h"
#include "tests/zuradev/ui/text/syntax/language_files.h"
#include "zuradev/ui/text/editing/deleting.h"
#include "zuradev/ui/text/editing/fields.h"
#include "zuradev/ui/text/editing/horizontal_motion.h"
#include "zuradev/ui/text/snippet/snippet_manager.h"

#include <gmock/gmock.h>

namespace
{

Operation snippet(std::wstring body, int countBefore = 0)
{
    return [=](View view) { insertSnippet(view, countBefore, body, std::vector<std::wstring>{ L"one", L"two" }); };
}

class SnippetInsertion : public testing::Test
{
protected:
    engine_fixture engine{ { "C++" } };
};

TEST_F(SnippetInsertion, ReplacesEverySelection)
{
    expectEdits({
        { "«ab» »c«", { snippet(L"x${SELECTION}y") }, "xaby| xcy|" },
        { "«ab»«c»", { snippet(L"(${0:$SELECTION})") }, "(«ab»)(«c»)" },
        { "for| for|", { snippet(L"${1:i};", 3) }, "«i»; «i»;" },
        { "a|b|", { snippet(L"<>", 9) }, "<>|<>|" },
        { "a«b»", { snippet(L"") }, "a|" },
        { "a«b»", { snippet(L"${1:") }, "a«b»" },
        { "  |", { snippet(L"{\n\t${1:a}\n$1}") }, "  {\n  \t«a»\n  «a»}" },
        { "x\n\ta|b c",
          { snippet(L"[$TM_LINE_NUMBER $TM_LINE_INDEX $TM_CURRENT_WORD $TM_CURRENT_LINE]") },
          "x\n\ta[2 2 ab \tab c]|b c" },
        { "|", { snippet(L"$PARAM2 $TM_TAB_SIZE $TM_SOFT_TABS ${TM_FILENAME:untitled}") }, "two 4 NO untitled|" },
    });
    expectEdits(
        {
            { "a|", { snippet(L"\t${1:b}") }, "a    «b»" },
            { "\t|", { snippet(L"a\n${1:b}") }, "\ta\n    «b»" },
            { "  |", { snippet(L"$1${1/x/\\n\\t\\\\n/}"), type(L"x") }, "  x|\n      \\n" },
        },
        "{'translate_tabs_to_spaces': true}");
    expectEdits({ { "|", { snippet(L"${TM_COMMENT_START}a") }, "// a|" } }, cOptions);
}

TEST_F(SnippetInsertion, StepsThroughFields)
{
    const auto backspace = with(leftDeleteCharacters, true);
    const Operation call = snippet(L"${1:f}(${2:a}, ${3:b});");
    const Operation leave = with(shiftSelectionRegionsToEof, false);
    expectEdits({
        { "|", { snippet(L"a$1b$1c"), type(L"Q") }, "aQ|bQ|c" },
        { "| |", { call, type(L"go"), nextField }, "go(«a», b); go(«a», b);" },
        { "|", { call, type(L"g"), type(L"o"), nextField, type(L"x"), prevField }, "«go»(x, b);" },
        { "|", { call, nextField, nextField, nextField, prevField }, "f(a, b);|" },
        { "|", { call, prevField }, "«f»(a, b);" },
        { "|", { call, clearFields, nextField }, "«f»(a, b);" },
        { "|\n", { call, leave, nextField }, "f(a, b);\n|" },
        { "|", { snippet(L"$1$2."), type(L"a"), nextField, type(L"b"), prevField }, "«a»b." },
        { "|", { snippet(L"${1:a ${2:b}}."), nextField, type(L"xy"), prevField }, "«a xy»." },
        { "|", { call, with(leftDeleteCharacters, true), type(L"g"), nextField, prevField }, "«g»(a, b);" },
        // A snippet in a field takes its place.
        { "|", { call, nextField, snippet(L"[${1:i}]"), nextField }, "f([i]|, b);" },
        { "| |",
          { call, nextField, snippet(L"${1:i}+${1/i/j/}"), type(L"i"), nextField, nextField, type(L"b") },
          "f(i+j, b|); f(i+j, b|);" },
        { "|", { call, nextField, snippet(L"[$0]"), type(L"i"), nextField }, "f([i], «b»);" },
        // Transformed occurrences follow.
        { "|", { snippet(L"${1:a} ${1/.+/\\U$0/}"), type(L"b"), type(L"c") }, "bc| BC" },
        { "|", { snippet(L"${1/./-/g}$1${1/./=/g}"), type(L"b"), type(L"c"), nextField }, "--bc==|" },
        { "|", { snippet(L"${1/./-/g}$1$2."), type(L"b"), nextField, prevField }, "-«b»." },
        { "| | |",
          { snippet(L"${1/./-/g}$1${1/./=/g}"), type(L"b"), backspace, type(L"c"), nextField },
          "-c=| -c=| -c=|" },
        { "| |",
          { snippet(L"${1/./-/g}$1,$1${1/./=/g}"), type(L"b"), type(L"c"), nextField },
          "--bc,bc==| --bc,bc==|" },
    });
}

TEST_F(SnippetInsertion, IsOneStepOfUndoAndLeavesNothingBehind)
{
    view_fixture f("«a» «b»");
    snippet(L"($0)")(f.view);
    EXPECT_EQ(f.view->selection()->trackedPoints(), TrackedPoints());
    EXPECT_EQ(f.buffer->lastCommand().command, "Insert Snippet");
    f.buffer->undo();
    EXPECT_EQ(f.marked(), "«a» «b»");
    snippet(L"$")(f.view);
    EXPECT_FALSE(f.buffer->canSoftUndo());
}

TEST_F(SnippetInsertion, FindsSnippetsByName)
{
    Running<SnippetManager> manager;
    manager->attachSnippets({ { L"good", makeSnippet({ {}, L"<$PARAM1>", {}, {}, {} }) },
                              { L"bad", makeSnippet({ {}, L"${1:", {}, {}, {} }) } });
    view_fixture f;
    for (const wchar_t* name : { L"unknown", L"bad", L"good" })
        insertSnippetByName(f.view, 0, name, { L"a" });
    EXPECT_EQ(f.marked(), "<a>|");
    EXPECT_THAT(engine.shown_errors(), testing::ElementsAre("Error parsing content for snippet bad: Missing brace"));
}

} // namespace
