#include "tests/zuradev/ui/text/buffer/buffer_test.h"
#include "zuradev/core/wide_string.h"
#include "zuradev/ui/text/buffer/undo_group.h"

using testing::ElementsAre;
using testing::IsEmpty;
using R = SelectionRegion;
using Undo = BufferTest;

TEST(CompactCharacterBuffer, KeepsEveryCharacterInLittleMemory)
{
    struct
    {
        std::wstring text;
        size_t mostHeapBytes;
    } cases[] = {
        { L"", 0 },
        { L"€€€€", 0 },
        { L"€€€€a", 13 },
        { std::wstring(511, 'x'), 511 },
        { std::wstring(512, 'x'), 20 },
        { std::wstring(100'000, L'é'), 2000 },
        { { 0, 0x7F, 0x80, 0x7FF, 0x800, 0xD800, 0xFFFF, 0x10000, 0x10FFFF, 0x7FFFFFFF, wchar_t(-1) }, 36 },
    };
    for (auto& c : cases)
    {
        CompactCharacterBuffer copy(L"a text that lies on the heap");
        {
            const CompactCharacterBuffer original(c.text);
            copy = original;
        }
        EXPECT_EQ(copy.str(), c.text);
        EXPECT_LE(copy.heapBytes(), c.mostHeapBytes) << c.text.size();
    }
}

TEST_F(Undo, CommandsMergeByTheirKindWithinTwoSeconds)
{
    struct
    {
        std::string group, next;
        int64_t later;
        std::string merged; // empty when they stay apart
        int count = 1;
    } cases[] = {
        { typing("a"), typing("b"), 2000, typing("ab") },
        { typing("a"), typing("b"), 2001, "" },
        { typing("a"), typing(" "), 0, "" },
        { typing(" "), typing(" "), 0, typing("  ") },
        { typing(" "), typing("\n"), 0, "" },
        { typing("\n"), typing("\n"), 0, typing("\n\n") },
        { typing("\"\t"), typing("\\"), 0, "insert {\"characters\": \"\\\"\t\\\\\"}" },
        { typing("a"), R"(overwrite {"characters": "b"})", 0, "" },
        { "insert {}", "insert {}", 0, "" },
        { "move", "move", 0, "move", 2 },
        { "move", "jump", 0, "" },
        { "", "", 0, "" },
    };
    for (auto& c : cases)
    {
        SCOPED_TRACE(c.group + " and " + c.next);
        NamePool pool;
        UndoActionGroup group{ TransientState(*buffer), pool.intern(c.group), 5000 };
        EXPECT_EQ(canExtendGroup(group, c.next, 1, pool, 5000 + c.later), !c.merged.empty());
        EXPECT_EQ(group.command.str(), c.merged.empty() ? c.group : c.merged);
        EXPECT_EQ(group.count, c.count);
    }
}

TEST_F(Undo, TakesBackTypingWordByWord)
{
    type("ab cd");
    EXPECT_THAT(history(), ElementsAre(typing("ab"), typing(" cd")));
    buffer->undo();
    EXPECT_EQ(buffer->str(), L"ab");
    EXPECT_TRUE(buffer->lastChangeByUndo());
    EXPECT_EQ(buffer->nextModifingCommand().command, typing(" cd"));

    type("e");
    selection->mutableSelectionSet();
    type("f");
    EXPECT_THAT(history(), ElementsAre(typing("ab"), typing("e"), typing("f")));
    EXPECT_FALSE(buffer->lastChangeByUndo());
}

TEST_F(Undo, AMoveThatChangesNothingLeavesTheMovesBeforeIt)
{
    start(L"abc");
    for (int64_t position : { 1, 2, 2 })
        moveTo(position);
    EXPECT_THAT(history(), ElementsAre("move x2"));
    EXPECT_EQ(heard, "ss");
    buffer->softUndo();
    EXPECT_EQ(caret(), 0);
}

TEST_F(Undo, ListenersHearOfTheOutermostActionAndOfEveryStep)
{
    buffer->beginAction("outer");
    type("ab");
    buffer->undo();
    EXPECT_FALSE(buffer->canUndo());
    EXPECT_EQ(heard, "");
    buffer->endAction(false, false);
    buffer->endAction(false, false);
    EXPECT_EQ(std::exchange(heard, {}), "ms");

    moveTo(0);
    buffer->sealUndoGroup();
    moveTo(1);
    EXPECT_EQ(buffer->lastCommand().command, "move");
    EXPECT_EQ(buffer->lastModifingCommand().command, "outer");
    heard.clear();
    buffer->undo();
    EXPECT_EQ(std::exchange(heard, {}), "sssm");
    buffer->softRedo();
    EXPECT_EQ(std::exchange(heard, {}), "sm");

    buffer->clearCallbacksByTag(this);
    type("x");
    EXPECT_EQ(heard, "");
}

TEST_F(Undo, AListenerMayLetGoOfTheBuffer)
{
    buffer->addModifiedCallback(nullptr, [this] {
        selection.reset();
        buffer.reset();
    });
    buffer->insertCharacters(0, L"a");
    EXPECT_EQ(heard, "ms");
}

TEST_F(Undo, RefusedEditsLeaveNoTrace)
{
    start(L"abc");
    EXPECT_EQ(buffer->insertCharacters(-1, L"x"), 0);
    EXPECT_EQ(buffer->insertCharacters(4, L"x"), 0);
    buffer->eraseCharacters({ 3, 9 });
    buffer->setReadOnly(true);
    EXPECT_EQ(buffer->insertCharacters(0, L"x"), 0);
    buffer->eraseCharacters({ 0, 1 });
    EXPECT_THAT(history(), IsEmpty());
    EXPECT_EQ(caret(), 0);
    EXPECT_EQ(buffer->editCount(), 0u);

    buffer->setReadOnly(false);
    buffer->eraseCharacters({ 9, 1 });
    buffer->setReadOnly(true);
    buffer->undo();
    EXPECT_EQ(buffer->str(), L"a");
    buffer->setReadOnly(false);
    buffer->undo();
    EXPECT_EQ(buffer->str(), L"abc");
}

TEST_F(Undo, TabsFollowTheOptionsButComeBackAsTheyWere)
{
    start(L"abcdef");
    buffer->options.translateTabsToSpaces = true;
    EXPECT_EQ(buffer->insertCharacters(6, L"\tx\n\t"), 8);
    buffer->options.useTabStops = false;
    buffer->insertCharacters(1, L"\t");
    buffer->insertCharacters(0, L"\t", true);
    buffer->eraseCharacters({ 0, 99 });
    buffer->undo();
    EXPECT_EQ(buffer->str(), L"\ta    bcdef  x\n    ");
}

TEST_F(Undo, ALongErasureReturnsWhatItTook)
{
    std::wstring text = L"first\n";
    while (text.size() < 3'000'000)
        text += L"line " + std::to_wstring(text.size()) + L"\n";
    text += L"last";
    start(text);
    for (SelectionRegion erased : { R(0, std::ssize(text)), R(3, std::ssize(text) - 2), R(6, 2'000'000) })
    {
        buffer->eraseCharacters(erased);
        const std::wstring rest = text.substr(0, size_t(erased.a)) + text.substr(size_t(erased.b));
        EXPECT_TRUE(buffer->str() == rest);
        type("x");
        buffer->undo();
        buffer->undo();
        EXPECT_TRUE(buffer->str() == text);
        buffer->redo();
        EXPECT_TRUE(buffer->str() == rest);
        buffer->undo();
        buffer->storage().check();
    }
}

TEST_F(Undo, ALongInsertionIsOneEdit)
{
    std::string text = "grüß\n";
    while (text.size() < 3'000'000)
        text += "line " + std::to_string(text.size()) + "\n";
    text += "last";
    const std::wstring inserted = fromUtf8(text);
    for (int64_t position : { 0, 1, 4 })
    {
        start(L"a\nb\n");
        moveTo(position);
        EXPECT_EQ(buffer->insertUtf8(position, text), std::ssize(inserted));
        const std::wstring expected = std::wstring(L"a\nb\n").insert(size_t(position), inserted);
        EXPECT_TRUE(buffer->str() == expected);
        EXPECT_EQ(caret(), position + std::ssize(inserted));
        buffer->undo();
        EXPECT_EQ(buffer->str(), L"a\nb\n");
        buffer->redo();
        EXPECT_TRUE(buffer->str() == expected);
    }
    buffer->setReadOnly(true);
    EXPECT_EQ(buffer->insertUtf8(0, text), 0);
}

TEST_F(Undo, ASaveInsideAnActionCountsOnlyForTheTextThatWasSaved)
{
    for (bool editsAfterwards : { false, true })
    {
        start(L"");
        buffer->beginAction(typing("a"));
        type("a");
        buffer->save();
        if (editsAfterwards)
            type("b");
        buffer->endAction(true, false);
        EXPECT_EQ(buffer->isDirty(), editsAfterwards);
        type("c");
        EXPECT_TRUE(buffer->isDirty());
        buffer->undo();
        EXPECT_EQ(buffer->isDirty(), editsAfterwards);
        buffer->undo();
        EXPECT_TRUE(buffer->isDirty());
    }
}

TEST_F(Undo, TheHistoryMayBeClearedInsideAnAction)
{
    buffer->beginAction("outer");
    type("a");
    buffer->clearUndoStack();
    type("b");
    buffer->endAction(false, false);
    buffer->undo();
    EXPECT_EQ(buffer->str(), L"a");
    EXPECT_FALSE(buffer->isDirty());
}

TEST_F(Undo, GluedGroupsAreOneSequence)
{
    buffer->maybeMarkUndoGroupsForGluing();
    type("ab");
    buffer->maybeMarkUndoGroupsForGluing();
    moveTo(1);
    moveTo(0);
    buffer->glueMarkedUndoGroups();
    const std::string sequence =
        R"(sequence {"commands": [["insert", {"characters": "ab"}], ["move", null], ["move", null]]})";
    EXPECT_THAT(history(), ElementsAre(sequence));

    buffer->markUndoGroupsForGluing();
    type("c");
    buffer->glueMarkedUndoGroups();
    EXPECT_THAT(history(), ElementsAre(sequence, typing("c")));
}

TEST_F(Undo, AConfirmedPredictionMergesAsTypingDoes)
{
    type("a");
    buffer->beginPredicting();
    type("b c");
    buffer->commitPrediction();
    EXPECT_FALSE(buffer->isPredicting());
    EXPECT_THAT(history(), ElementsAre(typing("ab"), typing(" c")));
}

TEST_F(Undo, AWithdrawnPredictionLeavesNoTraceButItsListenersHear)
{
    start(L"xy");
    type("a");
    buffer->undo();
    moveTo(1);
    buffer->save();
    heard.clear();

    buffer->beginPredicting();
    type("j");
    EXPECT_EQ(std::exchange(heard, {}), "ms");
    buffer->rollbackPrediction();
    EXPECT_EQ(heard, "ms");
    EXPECT_FALSE(buffer->isDirty());
    EXPECT_THAT(history(), ElementsAre("move"));
    buffer->redo();
    EXPECT_EQ(buffer->str(), L"axy");

    type("b");
    buffer->beginPredicting();
    type("j");
    buffer->rollbackPrediction();
    type("c");
    EXPECT_THAT(history(), ElementsAre(typing("a"), typing("bc")));
}

TEST_F(Undo, APredictionEndsWithTheFirstEditThatIsNoTyping)
{
    buffer->beginPredicting();
    type("j");
    buffer->beginAction("paste");
    buffer->insertCharacters(1, L"pasted");
    buffer->endAction(true, false);
    buffer->rollbackPrediction();
    EXPECT_EQ(buffer->str(), L"jpasted");
}

TEST_F(Undo, AMacroHoldsExactlyWhatRanWhileItWasRecorded)
{
    start(L"abc");
    type("x");
    buffer->undo();
    moveTo(3); // parked, as are the next two
    buffer->beginRecordMacro();
    moveTo(2);
    moveTo(1);
    EXPECT_THAT(buffer->endRecordMacro(), ElementsAre("move", "move"));

    buffer->beginRecordMacro();
    type("yz");
    EXPECT_THAT(buffer->endRecordMacro(), ElementsAre(typing("yz")));

    buffer->beginRecordMacro();
    buffer->undo();
    EXPECT_FALSE(buffer->isRecordingMacro());
    EXPECT_THAT(buffer->endRecordMacro(), IsEmpty());
}
