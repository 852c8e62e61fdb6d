#include "zuradev/ui/text/snippet/snippet_insertion.h"

#include "tests/support/main_loop.h"
#include "tests/zuradev/ui/text/editing/editing_table.h"
#include "tests/zuradev/ui/text/syntax/language_files.h"
#include "zuradev/core/wide_string.h"
#include "zuradev/ui/text/buffer/file_buffer_source.h"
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
        { "a|", { type(L"\n"), type(L"if"), snippet(L"if $1:\n\t", 2) }, "a\nif |:\n\t" },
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

// As a formatter does after a save.
TEST_F(SnippetInsertion, LastsUntilAReloadChangesItsFields)
{
    const std::wstring loop = L"for ($1; $1 < ${2:n};)\n\t$0\n";
    const std::wstring capitals = L"$1 ${1/.+/\\U$0/};";
    const Operation a = type(L"a"), b = type(L"b");
    const struct
    {
        std::wstring body;
        std::pair<std::string, std::string> change;
        std::vector<Operation> steps;
        std::string after;
    } cases[] = {
        { loop, { "x  =", "x =" }, { b, nextField, b }, "x = 1\nfor (ab; ab < b|;)\n\t\n" },
        { loop, { "\t\n", "\n" }, { nextField, nextField, b }, "x  = 1\nfor (a; a < n;)\nb|\n" },
        { loop, { "(a; a", "(a;a" }, { nextField, b }, "x  = 1\nfor (a;a < b|;)\n\t\n" },
        { loop, { "; a", "; (a)" }, { nextField, b }, "x  = 1\nfor (ab|; (a) < n;)\n\t\n" },
        { loop, { "n;", "N;" }, { b }, "x  = 1\nfor (ab|; a < N;)\n\t\n" },
        { L"$1:\n\t${0:pass}", { "\t", "    " }, { nextField, b }, "x  = 1\nab|:\n    pass" },
        { capitals, { "x  =", "x =" }, { b }, "x = 1\nab| AB;" },
        { capitals, { "A;", "A ;" }, { b }, "x  = 1\nab| A ;" },
    };
    begin_reading_files();
    for (const auto& c : cases)
    {
        SCOPED_TRACE(c.after);
        view_fixture f("x  = 1\n|");
        const std::string original = f.text();
        run(f, { snippet(c.body), a });

        std::string formatted = f.text();
        formatted.replace(formatted.find(c.change.first), c.change.first.size(), c.change.second);
        auto file = std::make_unique<FileBufferSource>(L"/no/such/file", FileEncoding::Undefined);
        file->setContents(formatted);
        f.buffer->softAssociate(std::move(file));
        f.buffer->revert();
        ASSERT_TRUE(run_until([&] { return !f.buffer->isReading(); }));
        ASSERT_EQ(f.text(), formatted);
        EXPECT_FALSE(f.buffer->isEdited());

        run(f, c.steps);
        EXPECT_EQ(f.marked(), c.after);
        while (f.buffer->canUndo())
            f.buffer->undo();
        EXPECT_EQ(f.text(), original);
        while (f.buffer->canRedo())
            f.buffer->redo();
        EXPECT_EQ(f.marked(), c.after);
    }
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
