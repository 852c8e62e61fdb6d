#include "tests/support/log_capture.h"
#include "tests/support/main_loop.h"
#include "tests/zuradev/ui/text/editing/editing_table.h"
#include "zuradev/ui/text/editing/bookmarks.h"
#include "zuradev/ui/text/editing/hard_lines.h"
#include "zuradev/ui/text/editing/horizontal_motion.h"
#include "zuradev/ui/text/editing/region_navigation.h"
#include "zuradev/ui/text/editing/selection_expansion.h"
#include "zuradev/ui/text/editing/selection_operations.h"
#include "zuradev/ui/text/editing/selection_queries.h"
#include "zuradev/ui/text/editing/word_classes.h"

#include <gmock/gmock.h>

namespace
{

// Replaces the selection by what the function makes of its first region.
Operation selectLines(decltype(splitIntoLines)* split)
{
    return [=](View view) {
        SelectionSet lines;
        split(view, view->selectionSet().front(), lines);
        view->mutableSelectionSet() = lines;
    };
}

class Selecting : public testing::Test
{
    engine_fixture engine{ { "C++", "Language - English" } };
};

TEST_F(Selecting, ExpandsToWordsAndLines)
{
    const Operation strictly = [](View view) {
        selectAndShowRegion(view, expandPointToWordStrict(view, view->selectionSet().front().b));
    };
    const Operation lineDown = with(expandByWholeLines, true), lineUp = with(expandByWholeLines, false);
    expectEdits({
        { "a|b |cd ef| g", { expandSelectionToWord }, "«ab» «cd» «ef» g" },
        { "a |  b", { expandSelectionToWord }, "a«   »b" },
        { "a +|= b", { expandSelectionToWord }, "a «+=» b" },
        { "a\n|\nb", { expandSelectionToWord }, "a\n|\nb" },
        { "a\n|", { expandSelectionToWord }, "a\n|" },
        { "a\n|  b  |\nc", { expandSelectionToWord }, "a\n«  »b«  »\nc" },
        { "a»b c«d e", { expandSelectionToWord }, "«ab cd» e" },
        { "x a|b", { strictly }, "x «ab»" },
        { "x ab|", { strictly }, "x ab|" },
        { "x\na|b\ny", { expandSelectionToHardLine }, "x\n«ab»\ny" },
        { "a|\nb\nc", { expandSelectionToEntireHardLine, expandSelectionToEntireHardLine }, "«a\nb\n»c" },
        { "a|\nb\nc", { lineDown, lineDown }, "«a\nb\n»c" },
        { "a|\nb\nc", { lineDown, lineDown, lineUp }, "«a\n»b\nc" },
        { "a\nb\nc|\n", { lineUp, lineUp, lineUp }, "»a\nb\nc\n«" },
        { "»a\nb\nc\n«", { lineDown }, "a\n»b\nc\n«" },
        { "a|\n\tb\n\tc\nd", { fold(1, 7), expandSelectionToEntireHardLine }, "«a\n\tb\n\tc\n»d" },
        { "x\na\n\tb|\ny", { fold(3, 6), expandSelectionToHardLine }, "x\n«a\n\tb»\ny" },
        { "a|\nb\nc\nd", { fold(1, 2), fold(3, 4), lineDown }, "«a\nb\nc\n»d" },
        { "a|\nb\nc\nd", { fold(3, 5), lineDown, lineDown }, "«a\nb\nc\n»d" },
    });
}

TEST_F(Selecting, ExpandsToBracketsAndScopes)
{
    const Operation out = with(expandSelectionToBrackets, 7u);
    expectEdits(
        {
            { "{f(a|b), c}", { out }, "{f(«ab»), c}" },
            { "{f(a|b), c}", { out, out }, "{f«(ab)», c}" },
            { "{f(a|b), c}", { out, out, out }, "{«f(ab), c»}" },
            { "{f(a|b), c}", { out, out, out, out, out }, "«{f(ab), c}»" },
            { "((a)«(b)»)", { out }, "(«(a)(b)»)" },
            { "((x(«a)(b»)))", { out }, "((«x(a)(b)»))" },
            { "f(«a) + b»", { out }, "f(«a) + b»" },
            { "f(|)", { out }, "f«()»" },
            { "(a[b|c])", { with(expandSelectionToBrackets, 1u) }, "(«a[bc]»)" },
            { "f(\")\"|, a)", { out }, "f(«\")\", a»)" },
            { "// (»a«)", { out }, "// «(a)»" },
            { "a|b", { out }, "a|b" },
            { "x = f(\"a |b\", 2);", { expandSelectionToScope }, "x = f(«\"a b\"», 2);" },
        },
        cOptions);
}

TEST_F(Selecting, ExpandsToIndentation)
{
    const Operation out = expandSelectionToIndentation;
    expectEdits({
        { "a\n\tb\n\n\t|c\n\t\td\n\ne", { out }, "a\n«\tb\n\n\tc\n\t\td\n»\ne" },
        { "a\n\tb\n\t\t|c\n\td\ne", { out }, "a\n\tb\n«\t\tc\n»\td\ne" },
        { "a\n\tb\n\t\t|c\n\td\ne", { out, out }, "a\n«\tb\n\t\tc\n\td\n»e" },
        { "a\n  |b\n\tc", { out }, "a\n«  b\n\tc»" },
        { "\t|a\n\tb", { out }, "\t|a\n\tb" },
    });
}

TEST_F(Selecting, Reshapes)
{
    expectEdits({
        { "a|b", { selectAll }, "«ab»" },
        { "a»b«c|", { singleSelection }, "a»b«c" },
        { "a»bc«d|", { splitSelection }, "a|bc|d|" },
        { "a«b\n\ncd\n»e|", { splitSelectionIntoLines }, "a«b»\n|\n«cd»\ne|" },
        { "a«b\nc»d\ne", { selectLines(splitIntoIntersectingLines) }, "«ab»\n«cd»\ne" },
        { "a«b\n»cd", { selectLines(splitIntoIntersectingLines) }, "«ab»\ncd" },
        { "a|b«c»", { invertSelection }, "«a»«b»c" },
        { "«ab»", { invertSelection }, "|ab" },
    });
}

TEST_F(Selecting, AnswersQuestions)
{
    using Question = std::function<bool(View)>;
    const auto about = [](auto question, auto... arguments) -> Question {
        return [=](View view) { return question(view, arguments...); };
    };
    const struct
    {
        Question question;
        const char *yes, *no;
    } cases[] = {
        { hasNonEmptySelectionRegion, "|a«b»", "|a|" },
        { hasEmptySelectionRegion, "|a«b»", "«a»" },
        { hasMultipleNonEmptySelectionRegions, "«a»«b»", "|a«b»" },
        { hasDuplicateSelectionRegions, "a||", "|a|" },
        { doesSelectionIncludeNewlines, "»a\n«", "«a»\n«b»" },
        { about(allPrecedingCharacter, L'a'), "a|a«b»", "a|a»b«" },
        { about(noPrecedingCharacter, L'a'), "|ab|", "|a|" },
        { about(allFollowingCharacter, L'a'), "|a|a", "«a»" },
        { about(noFollowingCharacter, L'a'), "a|b", "«a»" },
        { about(matchText, L"^ab$", MatchType::FromLineStart, false), "x\na«b»c", "ab|\na|" },
        { about(matchText, L"^bc$", MatchType::ToLineEnd, false), "a«b»c\nx", "|abc" },
        { about(matchText, L"a", MatchType::Selection, true), "a«b»", "«a»«b»" },
    };
    for (const auto& c : cases)
    {
        EXPECT_TRUE(c.question(view_fixture(c.yes).view)) << c.yes;
        EXPECT_FALSE(c.question(view_fixture(c.no).view)) << c.no;
    }
    EXPECT_FALSE(hasNonEmptySelectionRegion(nullptr));

    log_capture log;
    EXPECT_FALSE(matchText(view_fixture("a").view, L"(", MatchType::Selection, true));
    EXPECT_THAT(log.text(), testing::HasSubstr(" in regular expression ("));
}

TEST_F(Selecting, StepsThroughBookmarks)
{
    const Operation toggle = with(toggleBookmark, "marks"), all = with(selectAllBookmarks, "marks");
    const Operation next = with(nextBookmark, "marks"), previous = with(prevBookmark, "marks");
    const Operation top = with(shiftSelectionRegionsToBof, false);
    expectEdits({
        { "a|b«c»d", { toggle, top, next, next }, "ab«c»d" },
        { "a|b«c»d", { toggle, top, next, next, next }, "a|bcd" },
        { "a|b|c|d", { toggle, top, previous, previous }, "ab|cd" },
        { "a|b|c", { toggle, top, type(L"x"), all }, "xa|b|c" },
        { "a|b|c", { toggle, with(shiftSelectionRegions, true, false), toggle, all }, "a|bc|" },
        { "a|b|c", { toggle, with(gotoBookmark, "marks", 1), with(gotoBookmark, "marks", 2) }, "ab|c" },
        { "a|b", { toggle, top, with(nextBookmark, "other") }, "|ab" },
        { "a|b", { toggle, top, with(clearBookmarks, "marks"), next, all }, "|ab" },
    });

    view_fixture f("|a\n\n»b\nc«");
    toggleBookmark(f.view, "marks");
    EXPECT_EQ(bookmarkDesc(f.view, "marks", 1), "Line 3");
    EXPECT_EQ(bookmarkDesc(f.view, "marks", -1), "");
    EXPECT_EQ(f.view->selection()->findAuxSelection("marks")->flags, 144);
}

TEST_F(Selecting, StepsThroughMisspellings)
{
    view_fixture f("the qzx is| a wrrd",
                   "{'spell_check': true, 'dictionary': 'Packages/Language - English/en_US.dic'}");
    ASSERT_TRUE(run_until([&] { return hasMisspellings(f.view); }));
    nextMisspelledWord(f.view);
    EXPECT_EQ(f.marked(), "the qzx is a «wrrd»");
    EXPECT_EQ(f.buffer->lastCommand().command, "next_misspelling");
    nextMisspelledWord(f.view);
    EXPECT_EQ(f.marked(), "the «qzx» is a wrrd");
    prevMisspelledWord(f.view);
    EXPECT_EQ(f.marked(), "the qzx is a «wrrd»");

    f.reset("|qzx is a wrrd");
    nextMisspelledWord(f.view);
    EXPECT_EQ(f.marked(), "«qzx» is a wrrd");
    f.reset("qzx is a wrrd|");
    prevMisspelledWord(f.view);
    EXPECT_EQ(f.marked(), "qzx is a «wrrd»");
}

} // namespace
