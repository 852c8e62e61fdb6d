#include "tests/support/as_plain_user.h"
#include "tests/zuradev/ui/text/buffer/files_test.h"

#include <filesystem>

namespace fs = std::filesystem;
using namespace std::string_literals;
using testing::ElementsAre;
using testing::IsEmpty;
using enum FileEncoding;

namespace
{

struct Reloads : FilesTest
{
    // Leaves an "x" that can be redone.
    void openAndUndo()
    {
        open("old");
        type("x");
        buffer->undo();
    }

    void reload(const std::string& bytes)
    {
        dir.write("file", bytes);
        buffer->revert();
        finishReading();
    }

    std::wstring undone()
    {
        buffer->undo();
        return buffer->str();
    }

    std::wstring redone()
    {
        buffer->redo();
        return buffer->str();
    }
};

} // namespace

TEST_F(Reloads, ARevertIsOneUndoStep)
{
    for (const wchar_t* edited : { L"edited", L"" })
    {
        open("old");
        buffer->eraseCharacters({ 0, 3 });
        type(toUtf8(edited));
        dir.write("file", "n\xC3\xA9w");
        heard.clear();
        buffer->revertWithEncoding(Iso8859_1);
        finishReading();
        EXPECT_EQ(buffer->str(), L"nÃ©w");
        EXPECT_EQ(heard, "ms");
        EXPECT_FALSE(buffer->isDirty());

        EXPECT_EQ(undone(), edited);
        EXPECT_TRUE(buffer->isDirty());
        EXPECT_EQ(redone(), L"nÃ©w");
        EXPECT_FALSE(buffer->isDirty());
    }
}

TEST_F(Reloads, ARevertThatFailsKeepsTextAndHistoryAsUnsaved)
{
    open("old");
    type("x");
    buffer->save();
    fs::remove(path);
    fs::create_directory(path);
    heard.clear();
    buffer->revert();
    finishReading();
    EXPECT_THAT(services.shown_errors(), ElementsAre("Unable to read " + path + ": Is a directory"));
    EXPECT_EQ(buffer->str(), L"xold");
    EXPECT_TRUE(buffer->isDirty());
    EXPECT_EQ(heard, "ms");
    EXPECT_EQ(undone(), L"old");
}

TEST_F(Reloads, ARevertToAFileThatHasGoneKeepsTheTextAsTheOnlyCopy)
{
    open("old");
    fs::remove(path);
    buffer->revert();
    finishReading();
    EXPECT_THAT(services.shown_errors(), IsEmpty());
    EXPECT_EQ(buffer->str(), L"old");
    EXPECT_TRUE(buffer->isDirty());
    EXPECT_FALSE(buffer->isEdited());
    EXPECT_TRUE(buffer->save());
    EXPECT_FALSE(buffer->isDirty());
    EXPECT_EQ(dir.read("file"), "old");
}

TEST_F(Reloads, ARevertToAFileThatCannotBeReadIsLikeOneToAFileThatHasGone)
{
    open("old");
    dir.write("file", "newer");
    chmod(path.c_str(), 0);
    {
        const as_plain_user user;
        buffer->revert();
        finishReading();
    }
    EXPECT_THAT(services.shown_errors(), ElementsAre("Unable to read " + path + ": Permission denied"));
    EXPECT_TRUE(buffer->source()->isGone());
    EXPECT_TRUE(buffer->isDirty());
    EXPECT_FALSE(buffer->isEdited());
}

TEST_F(Reloads, AReloadOfAFileThatIsWrittenAnewMeanwhileIsPutOffOnce)
{
    const std::string old = "one\ntwo\n", fresh = "first\none\ntwo\n";
    open(old);
    const auto reloadDuring = [&](const std::string& during) {
        dir.write("file", "o");
        static_cast<FileBufferSource*>(buffer->source())->firstLineCallback = [=, this](auto, auto&) {
            dir.write("file", during);
        };
        buffer->revert();
        finishReading();
        return toUtf8(buffer->str());
    };
    EXPECT_EQ(reloadDuring(fresh), old);
    EXPECT_EQ(buffer->source()->noteChange(), BufferSource::ForeignChange::New);
    // Some files are written all the time.
    EXPECT_EQ(reloadDuring(fresh), "o");
}

TEST_F(Reloads, UndoingAReloadBringsBackWhatCouldBeRedone)
{
    openAndUndo();
    reload("new text");
    EXPECT_FALSE(buffer->canRedo());
    EXPECT_EQ(undone(), L"old");
    EXPECT_EQ(redone(), L"xold");
    buffer->undo();
    EXPECT_EQ(undone(), L"old");
}

TEST_F(Reloads, ASaveAsksOnceNoRedoBringsTheReloadBack)
{
    openAndUndo();
    reload("new text");
    buffer->undo();
    ASSERT_EQ(redone(), L"xold");
    EXPECT_FALSE(buffer->save());
    EXPECT_THAT(questions, ElementsAre(testing::HasSubstr("Has changed on disk")));
    EXPECT_EQ(dir.read("file"), "new text");

    agrees = true;
    EXPECT_TRUE(buffer->save());
    EXPECT_TRUE(buffer->save());
    EXPECT_EQ(questions.size(), 2u);
}

TEST_F(Reloads, AReloadCanBeRedoneWhenOnlyTheCaretWouldBeOtherwise)
{
    open("old");
    type("x");
    moveTo(0);
    buffer->undo();
    buffer->redo();
    ASSERT_TRUE(buffer->canSoftRedo());
    reload("new text");
    ASSERT_EQ(undone(), L"xold");
    EXPECT_EQ(redone(), L"new text");
}

TEST_F(Reloads, WhatWasTypedAfterAReloadCanBeRedone)
{
    openAndUndo();
    reload("new text");
    type("typed");
    buffer->undo();
    EXPECT_EQ(undone(), L"old");
    buffer->redo();
    EXPECT_EQ(redone(), L"typednew text");
}

TEST_F(Reloads, WhatIsGluedToAReloadCanBeRedone)
{
    openAndUndo();
    buffer->markUndoGroupsForGluing();
    reload("new text");
    type("typed ");
    buffer->glueMarkedUndoGroups();
    EXPECT_EQ(undone(), L"old");
    EXPECT_EQ(redone(), L"typed new text");
}

TEST_F(Reloads, ATextThatUndoTakesBackFromAReloadIsSavedAsItWasRead)
{
    const std::string dump = "\0\1"s, legacy = "caf\xE9\r\nx", lossy = "\xEF\xBB\xBF\xE9";
    for (const std::string& before : { dump, legacy, lossy })
    {
        open(before);
        reload("caf\xC3\xA9\n");
        buffer->undo();
        questions.clear();
        EXPECT_EQ(buffer->save(), before != lossy);
        EXPECT_EQ(questions.size(), before == lossy);
        EXPECT_EQ(dir.read("file"), before == lossy ? "caf\xC3\xA9\n" : before);

        buffer->redo();
        EXPECT_TRUE(buffer->save());
        EXPECT_EQ(dir.read("file"), "caf\xC3\xA9\n");
    }
}

TEST_F(Reloads, AReloadLeavesCaretsMarksAndFoldsInTheirLines)
{
    struct
    {
        const char *old, *fresh;
        std::vector<int64_t> carets, moved;
        int64_t mark, markMoved;
    } cases[] = {
        { "a\nb\nc\n", "new\na\nb\nc\n", { 0, 3, 6 }, { 4, 7, 10 }, 0, 4 },
        { "a\nb\nc\n", "a\nb\nc\nnew\n", { 0, 6 }, { 0, 6 }, 4, 4 },
        { "one\ntwo\n", "one\n2\n", { 2, 6 }, { 2, 5 }, 0, 0 },
        { "a1\na2\n", "a1\na15\na2\n", { 4 }, { 8 }, 3, 7 },
        { "x\na\ny\n", "x\ny\n", { 3, 5 }, { 2, 3 }, 4, 2 },
        { "f(a)\ng\nh(b)\n", "  f(a)\ng\n  h(c)\n", { 2, 8, 10 }, { 4, 12, 14 }, 5, 7 },
        { "f(a,b)\nx=1\n", "f(a, b)\nx = 1\n", { 4, 8 }, { 4, 9 }, 4, 5 },
        { "f();g()\n", "f();\n  g()\n", { 4 }, { 4 }, 3, 3 },
        { "return a + b \n", "  return a + b\n", { 0, 7, 11 }, { 2, 9, 13 }, 9, 11 },
        { "f('a','a')\n", "f(\"a\", \"a\")\n", { 3, 7 }, { 3, 8 }, 9, 10 },
        { "g()\nf()", "g();\nf();\n", { 3, 7 }, { 4, 9 }, 3, 4 },
        { " f()\n \n g()\n", "  f()\n\n  g()\n", { 6 }, { 6 }, 8, 9 }, // in the empty line
        { "f()\n\n \n\ng()\n", "f()\n\ng()\n", { 4, 6, 7 }, { 4 }, 8, 5 },
        { "f()\n\ng()\n", "f()\ng()\n", { 4 }, { 4 }, 5, 4 },
        { " a\n  b\n c\n b\n", "{\n  a\n   b\n  c\n  b\n}\n", { 6, 11 }, { 10, 17 }, 8, 13 },
    };
    for (auto& c : cases)
    {
        SCOPED_TRACE(c.fresh);
        open(c.old);
        selection = buffer->addSelection();
        SelectionSet& carets = selection->mutableSelectionSet();
        carets.clear();
        for (int64_t at : c.carets)
            carets.add({ at, at });
        selection->auxSelection("bookmarks").regions.add({ c.mark, c.mark + 1 });
        selection->folds->regions.add({ c.mark, c.mark + 1 });

        reload(c.fresh);
        EXPECT_EQ(toUtf8(buffer->str()), c.fresh);
        std::vector<int64_t> moved;
        for (SelectionRegion caret : selection->selectionSet())
            moved.push_back(caret.b);
        EXPECT_EQ(moved, c.moved);
        for (const SelectionSet& regions : { selection->auxSelection("bookmarks").regions, selection->folds->regions })
            EXPECT_THAT(regions, ElementsAre(SelectionRegion(c.markMoved, c.markMoved + 1)));
        buffer->undo();
        EXPECT_EQ(toUtf8(buffer->str()), c.old);
    }
}

TEST_F(Reloads, AnEncodingThatWasChosenOutlastsAReload)
{
    open("x");
    buffer->fileEncoding(Windows1251);
    type("a");
    buffer->insertCharacters(0, L"Ж");
    EXPECT_TRUE(buffer->save());
    buffer->revert();
    finishReading();
    EXPECT_EQ(buffer->str(), L"Жax");
}
