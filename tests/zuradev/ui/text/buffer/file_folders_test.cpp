// To which folder a text belongs, and where a save may go.
#include "tests/zuradev/ui/text/buffer/files_test.h"

#include <fcntl.h>
#include <filesystem>
#include <thread>

namespace fs = std::filesystem;
using namespace std::string_literals;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;
using enum FileEncoding;

namespace
{

struct FileFolders : FilesTest
{
    // A stranger's file, and one of the user's with that name.
    void openTheirs(const std::string& theirs, const std::string& mine)
    {
        dir.write("home/profile", mine);
        dir.write("repo/profile", theirs);
        start(L"");
        buffer->associate(std::make_unique<FileBufferSource>(fromUtf8(dir / "repo/profile"), Undefined));
        finishReading();
    }

    void linkTheirFolderToMine()
    {
        fs::remove_all(dir / "repo");
        fs::create_directory_symlink("home", dir / "repo");
    }
};

} // namespace

TEST_F(FileFolders, ALinkLeadsASaveToAnotherFolderOnlyWithConsent)
{
    const std::string folder = dir / "src";
    const auto link = [&](const char* target) { fs::create_directory_symlink(target, folder); };
    struct
    {
        const char* what;
        std::string name;
        std::function<void()> change;
        bool asks;
    } cases[] = {
        { "folder", "old", [&] { fs::remove_all(folder), link("elsewhere"); }, true },
        { "folder of a new file", "new", [&] { fs::remove_all(folder), link("elsewhere"); }, true },
        { "file", "old", [&] { fs::remove(folder + "/old"), fs::create_symlink("../elsewhere/old", folder + "/old"); },
          true },
        { "folder that comes back", "old", [&] { fs::remove_all(folder), fs::create_directory(folder); }, false },
        { "file that has moved", "old", [&] { fs::rename(folder, dir / "moved"), link("moved"); }, false },
    };
    for (const auto& [what, name, change, asks] : cases)
        for (const bool duringTheSave : { false, true })
        {
            SCOPED_TRACE(what);
            for (const char* each : { "src", "elsewhere", "moved" })
                fs::remove_all(dir / each);
            dir.write("src/old", "text");
            const std::string target = dir.make_dir("elsewhere") + '/' + name;
            start(L"");
            buffer->associate(std::make_unique<FileBufferSource>(fromUtf8(folder + '/' + name), Undefined));
            finishReading();
            type("x");

            questions.clear();
            agrees = false;
            if (duringTheSave)
                buffer->addPreSaveCallback(this, change);
            else
                change();
            EXPECT_EQ(buffer->save(), !asks);
            EXPECT_FALSE(fs::exists(target));
            ASSERT_EQ(questions.size(), asks ? 1 : 0);
            if (!asks)
                continue;
            EXPECT_THAT(questions[0], HasSubstr("another folder: " + dir / "elsewhere"));

            buffer->clearCallbacksByTag(this);
            agrees = true;
            EXPECT_TRUE(buffer->save());
            EXPECT_TRUE(fs::exists(target));
            type("y");
            EXPECT_TRUE(buffer->save());
            EXPECT_EQ(questions.size(), 2u);
        }
}

TEST_F(FileFolders, AFileInThePlaceOfALinkIsSavedWithoutAQuestion)
{
    setenv("HOME", dir.path().c_str(), true);
    dir.write("elsewhere/old", "text");
    fs::create_symlink("elsewhere/old", path);
    start(L"");
    beginOpening();
    finishReading();
    fs::remove(path);
    dir.write("file", "new text");
    buffer->revert();
    finishReading();
    type("x");
    EXPECT_TRUE(buffer->save());
    EXPECT_THAT(questions, IsEmpty());
}

// As when somebody else who may write there changes folders and links back and forth.
TEST_F(FileFolders, ALinkThatWasThereForAMomentLeadsNoSaveAway)
{
    for (const char* name : { "old", "new" })
    {
        fs::remove_all(dir / "src");
        dir.write("src/old", "text");
        // A file of several names keeps its inode, so what is open is written.
        fs::create_hard_link(dir.write("elsewhere/"s + name, "foreign"), dir / "elsewhere/twin of " + name);
        start(L"");
        buffer->associate(std::make_unique<FileBufferSource>(fromUtf8(dir / "src/" + name), Undefined));
        finishReading();
        BufferSource& source = *buffer->source();
        ASSERT_EQ(source.newFolder(), "");
        ASSERT_FALSE(source.hasChanged());

        fs::rename(dir / "src", dir / "away");
        fs::create_directory_symlink("elsewhere", dir / "src");
        const std::unique_ptr<OutStream> out = source.write();
        fs::remove(dir / "src");
        fs::rename(dir / "away", dir / "src");
        out->write(reinterpret_cast<const unsigned char*>("x"), 1);
        EXPECT_FALSE(out->finish());
        EXPECT_EQ(dir.read("elsewhere/"s + name), "foreign");
    }
}

TEST_F(FileFolders, NoLinkIsQuickEnoughToLeadASaveAway)
{
    const std::string folder = dir / "src", link = dir / "link", away = dir / "away";
    dir.write("src/old", "text");
    fs::create_directory_symlink(dir.make_dir("elsewhere"), link);
    start(L"");
    buffer->associate(std::make_unique<FileBufferSource>(fromUtf8(folder + "/old"), Undefined));
    finishReading();

    std::atomic<bool> done = false;
    std::thread stranger([&] {
        while (!done)
        {
            fs::rename(folder, away);
            fs::rename(link, folder);
            std::this_thread::yield();
            fs::rename(folder, link);
            fs::rename(away, folder);
            std::this_thread::yield();
        }
    });
    for (int i = 0; i < 300; ++i)
    {
        type("x");
        buffer->save();
    }
    done = true;
    stranger.join();
    EXPECT_TRUE(fs::is_empty(dir / "elsewhere"));
}

TEST_F(FileFolders, ATextThatWasReadThroughANewLinkIsSavedThereWithoutAQuestion)
{
    for (const std::string text : { "text", "another text" })
    {
        fs::remove_all(dir / "docs");
        dir.write("docs/file", "text");
        dir.write("renamed/file", text);
        start(L"");
        buffer->associate(std::make_unique<FileBufferSource>(fromUtf8(dir / "docs/file"), Undefined));
        finishReading();
        fs::remove_all(dir / "docs");
        fs::create_directory_symlink("renamed", dir / "docs");
        buffer->revert();
        finishReading();
        type("x");
        EXPECT_TRUE(buffer->save());
        EXPECT_THAT(questions, IsEmpty());
        EXPECT_EQ(dir.read("renamed/file"), toUtf8(buffer->str()));
    }
}

TEST_F(FileFolders, ATextThatAnUndoBringsBackBelongsInItsFolder)
{
    for (const std::string mine : { "mine", "theirs" })
        for (const bool glued : { false, true })
        {
            SCOPED_TRACE(mine);
            fs::remove_all(dir / "repo");
            openTheirs("first", mine);
            if (glued)
                buffer->markUndoGroupsForGluing();
            dir.write("repo/profile", "theirs");
            buffer->revert();
            finishReading();
            linkTheirFolderToMine();
            buffer->revert();
            finishReading();
            ASSERT_EQ(toUtf8(buffer->str()), mine);
            buffer->glueMarkedUndoGroups();

            questions.clear();
            buffer->undo();
            ASSERT_EQ(buffer->str(), glued || mine == "theirs" ? L"first" : L"theirs");
            EXPECT_FALSE(buffer->save());
            EXPECT_THAT(questions, ElementsAre(HasSubstr("another folder: " + dir / "home")));
            EXPECT_EQ(dir.read("home/profile"), mine);

            buffer->redo();
            EXPECT_TRUE(buffer->save());
            EXPECT_EQ(questions.size(), 1u);
        }
}

// As when a plugin shows a message in the middle of its edits.
TEST_F(FileFolders, ATextFromBeforeAReloadWithinAnActionBelongsInItsFolder)
{
    openTheirs("theirs", "mine");
    type("x");
    linkTheirFolderToMine();
    buffer->revert();
    buffer->beginAction("plugin");
    finishReading();
    buffer->endAction(false, false);
    ASSERT_EQ(buffer->str(), L"mine");
    buffer->undo();
    ASSERT_EQ(buffer->str(), L"xtheirs");
    EXPECT_FALSE(buffer->save());
    EXPECT_EQ(questions.size(), 1u);
}

TEST_F(FileFolders, ATextThatARedoBringsBackBelongsInItsFolder)
{
    openTheirs("mine", "mine");
    dir.write("repo/profile", "theirs");
    buffer->revert();
    finishReading();
    buffer->undo();
    linkTheirFolderToMine();
    buffer->revert();
    finishReading();

    buffer->redo();
    ASSERT_EQ(buffer->str(), L"theirs");
    EXPECT_FALSE(buffer->save());
    EXPECT_THAT(questions, ElementsAre(HasSubstr("another folder: " + dir / "home")));
    buffer->undo();
    EXPECT_TRUE(buffer->save());
    EXPECT_EQ(questions.size(), 1u);
}

// As when somebody else who may write there swaps folders and links.
TEST_F(FileFolders, ATextBelongsInTheFolderThatItWasReadFrom)
{
    const std::string folder = dir / "src", link = dir / "link";
    dir.write("src/file", "theirs");
    dir.write("home/file", "mine");
    fs::create_directory_symlink(dir / "home", link);
    start(L"");
    auto opened = std::make_unique<FileBufferSource>(fromUtf8(folder + "/file"), Undefined);
    const FileBufferSource& source = *opened;
    buffer->associate(std::move(opened));
    finishReading();

    std::atomic<bool> done = false;
    std::thread stranger([&] {
        while (!done)
            EXPECT_EQ(renameat2(AT_FDCWD, folder.c_str(), AT_FDCWD, link.c_str(), RENAME_EXCHANGE), 0);
    });
    for (int i = 0; i < 60; ++i)
    {
        buffer->revert();
        finishReading();
        EXPECT_EQ(source.folder == dir / "home", buffer->str() == L"mine") << source.folder;
    }
    done = true;
    stranger.join();
}
