// To which folder a text belongs, and where a save may go.
#include "tests/zuradev/ui/text/buffer/files_test.h"

#include <filesystem>

namespace fs = std::filesystem;
using testing::HasSubstr;
using testing::IsEmpty;
using enum FileEncoding;

using FileFolders = FilesTest;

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
    };
    for (const auto& [what, name, change, asks] : cases)
    {
        SCOPED_TRACE(what);
        for (const char* each : { "src", "elsewhere" })
            fs::remove_all(dir / each);
        dir.write("src/old", "text");
        const std::string target = dir.make_dir("elsewhere") + '/' + name;
        start(L"");
        buffer->associate(std::make_unique<FileBufferSource>(fromUtf8(folder + '/' + name), Undefined));
        finishReading();
        type("x");

        questions.clear();
        agrees = false;
        change();
        EXPECT_EQ(buffer->save(), !asks);
        EXPECT_FALSE(fs::exists(target));
        ASSERT_EQ(questions.size(), asks ? 1 : 0);
        if (!asks)
            continue;
        EXPECT_THAT(questions[0], HasSubstr("another folder: " + dir / "elsewhere"));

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
