#include "tests/support/log_capture.h"
#include "tests/support/text_control_fixture.h"
#include "ui/control/context_match.h"
#include "zuradev/ui/text/editing/fields.h"
#include "zuradev/ui/text/snippet/snippet_insertion.h"

namespace
{

using enum context_operator;

class ContextQuery : public desktop_test
{};

bool holds(const text_control_fixture& f, const context_match& condition)
{
    return f.text->query_context(&condition);
}

TEST_F(ContextQuery, AnswersForTheSelectionAndTheTextAroundIt)
{
    constexpr bool all = true;
    struct
    {
        const char* text;
        context_match condition;
        bool expected;
    } cases[] = {
        { "|a «b»", { "selection_empty" }, true },
        { "|a «b»", { "selection_empty", equal, true, all }, false },
        { "«a» «b»", { "selection_empty", equal, false, all }, true },
        { "«a»", { "selection_empty", not_equal, "no bool" }, true },
        { "|", { "selection_empty", regex_match }, false },
        { "|a|", { "num_selections", equal, 2 }, true },
        { "|a|", { "num_selections", equal, 2.0 }, false },
        { "|a|", { "num_selections", not_equal, 2.0 }, true },
        { "|a|", { "num_selections", not_regex_match, 1 }, false },
        { "a»bc«d\ne", { "following_text", regex_match, "bcd" }, true },
        { "x\na»bc«d", { "preceding_text", regex_match, "abc" }, true },
        { "a«bé»d", { "text", regex_match, "b." }, true },
        { "«abc»", { "text", regex_match, "b" }, false },
        { "«abc»", { "text", regex_contains, "b" }, true },
        { "«abc»", { "text", not_regex_match, "b" }, true },
        { "«a» «b»", { "text", not_regex_contains, "b" }, true },
        { "«a» «b»", { "text", not_regex_contains, "b", all }, false },
        { "«a»", { "text", equal, "a" }, false },
        { "«1»", { "text", not_regex_match, 2 }, false },
        { "a| // b", { "selector", equal, "comment" }, false },
        { "a| // b", { "selector", not_equal, "comment" }, true },
        { "«a // b»c", { "selector", equal, "comment" }, true },
        { "»a // b«c", { "selector", equal, "comment" }, false },
        { "a| /* b\n*/", { "eol_selector", equal, "comment" }, true },
        { "// b|", { "selector", equal, "comment" }, true },
        { "// b\n|", { "selector", equal, "comment" }, false },
        { "a| // b", { "eol_selector", equal, "comment" }, true },
        { "a|", { "selector", regex_match, "source" }, false },
        { "|", { "setting.auto_indent" }, true },
        { "|", { "setting.tab_size", equal, false }, true },
        { "|", { "setting.missing", not_equal, true }, true },
        { "|", { "auto_complete_visible", equal, false }, true },
        { "|", { "control", equal, "zuradev_text_control" }, true },
        { "|", { "unknown", not_equal, true }, false },
    };
    text_control_fixture f("", "{'syntax': 'Packages/C++/C.tmLanguage'}", { "C++" });
    for (const auto& c : cases)
    {
        f.reset(c.text);
        EXPECT_EQ(holds(f, c.condition), c.expected) << c.text << ' ' << c.condition.key << ' ' << c.condition.operand;
    }

    f.view->mutableSelectionSet().clear();
    EXPECT_FALSE(holds(f, { "text", regex_contains, "" }));
    EXPECT_TRUE(holds(f, { "text", regex_contains, "x", all }));
}

TEST_F(ContextQuery, AnswersForCommandsFieldsAndMacros)
{
    text_control_fixture f;
    f.shown.type("a");
    f.buffer->beginAction("move {\"by\": \"lines\"}");
    f.view->mutableSelectionSet() = SelectionSet({ 0, 0 });
    f.buffer->endAction(false, false);
    EXPECT_TRUE(holds(f, { "last_command", equal, "move" }));
    EXPECT_TRUE(holds(f, { "last_modifying_command", equal, "insert" }));

    insertSnippet(f.view, 0, L"${1:a} ${2:b} $3", SnippetVariables{});
    EXPECT_TRUE(holds(f, { "has_next_field" }));
    EXPECT_FALSE(holds(f, { "has_prev_field" }));
    nextField(f.view);
    EXPECT_TRUE(holds(f, { "has_prev_field" }));

    EXPECT_FALSE(holds(f, { "is_recording_macro" }));
    f.buffer->beginRecordMacro();
    EXPECT_TRUE(holds(f, { "is_recording_macro" }));
}

TEST_F(ContextQuery, LogsAPatternThatIsBrokenOrExplodes)
{
    text_control_fixture f(std::string(200, 'a') + "|");
    for (const std::string pattern : { "[a", "(a*)*(a*)*b" })
    {
        const log_capture log;
        EXPECT_FALSE(holds(f, { "preceding_text", not_regex_match, pattern }));
        EXPECT_THAT(log.lines(), testing::ElementsAre(testing::EndsWith(" in regular expression " + pattern)));
    }
}

} // namespace
