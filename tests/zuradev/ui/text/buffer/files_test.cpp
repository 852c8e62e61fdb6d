#include "tests/support/full_disk.h"
#include "tests/support/main_loop.h"
#include "tests/support/random_input.h"
#include "tests/zuradev/ui/text/buffer/buffer_test.h"
#include "tests/zuradev/ui/text/lexer/grammar_xml.h"
#include "ui/model/notifications.h"
#include "zuradev/core/notification_manager.h"
#include "zuradev/core/wide_string.h"
#include "zuradev/ui/text/buffer/file_buffer_source.h"
#include "zuradev/ui/text/encoding/decoder.h"
#include "zuradev/ui/text/syntax/new_syntax.h"

#include <fcntl.h>
#include <filesystem>
#include <fstream>
#include <sys/stat.h>
#include <thread>

namespace fs = std::filesystem;
using namespace std::string_literals;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;
using enum FileEncoding;

namespace
{

constexpr size_t piece = DecodeBuffer::capacity;

std::string lines(size_t bytes)
{
    std::string text;
    while (text.size() < bytes)
        text += "line " + std::to_string(text.size()) + '\n';
    return text;
}

// The administrator may open anything, so a test that runs as one is somebody else while this lives.
struct OrdinaryUser
{
    static constexpr uid_t nobody = 65534;
    OrdinaryUser()
    {
        EXPECT_TRUE(!wasRoot || (setresgid(nobody, nobody, 0) == 0 && setresuid(nobody, nobody, 0) == 0));
    }
    ~OrdinaryUser() { EXPECT_TRUE(!wasRoot || (setresuid(0, 0, 0) == 0 && setresgid(0, 0, 0) == 0)); }

    const bool wasRoot = getuid() == 0;
};

struct Files : BufferTest
{
    Files()
    {
        begin_reading_files();
        chmod(dir.path().c_str(), 0777);
        NotificationManager::instance()->confirm = [this](const std::string& question, const char*) {
            questions.push_back(question);
            return agrees;
        };
    }

    void beginOpening(FileEncoding encoding = Undefined, FileBufferSource::FirstLineCallback onFirstLine = {})
    {
        auto source = std::make_unique<FileBufferSource>(fromUtf8(path), encoding);
        source->firstLineCallback = std::move(onFirstLine);
        buffer->associate(std::move(source));
    }

    // As a session does with unsaved text.
    void restore(const std::string& contents)
    {
        auto source = std::make_unique<FileBufferSource>(fromUtf8(path), Undefined);
        source->setContents(contents);
        buffer->associate(std::move(source));
        finishReading();
    }

    void finishReading()
    {
        ASSERT_TRUE(run_until([&] { return !buffer->isReading(); }));
    }

    void open(const std::string& bytes, FileEncoding encoding = Undefined)
    {
        dir.write("file", bytes);
        start(L"");
        beginOpening(encoding);
        finishReading();
    }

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

    // Until cancelled reads have let go of the buffer too.
    void waitForReaders()
    {
        ASSERT_TRUE(run_until([&] { return buffer->ref_count() == 2; }));
    }

    // The reader's next read fails.
    void breakOpenFile()
    {
        const unique_fd folder(::open(dir.path().c_str(), O_RDONLY));
        std::error_code gone;
        for (const fs::directory_entry& entry : fs::directory_iterator("/proc/self/fd"))
            if (fs::read_symlink(entry, gone) == path)
                dup2(folder.get(), std::stoi(entry.path().filename()));
    }

    temp_dir dir;
    const std::string path = dir / "file";
    std::vector<std::string> questions;
    bool agrees = false;
};

} // namespace

TEST_F(Files, AreSavedAsTheyWereRead)
{
    std::string allBytes;
    for (size_t i = 0; i < piece + 21; ++i)
        allBytes += char(i);

    struct
    {
        std::string bytes;
        FileEncoding given, found;
        LineEnding ending = LineEnding::Unix;
    } cases[] = {
        { "", Undefined, Undefined },
        { "a\r\nb\r\n", Undefined, Undefined, LineEnding::Windows },
        { "caf\xC3\xA9\rb", Undefined, Utf8, LineEnding::CR },
        { "\xEF\xBB\xBFz", Undefined, Utf8WithBom },
        { "\xFF\xFEz\0\0\xD8\r\0\n\0"s, Undefined, Utf16LEWithBom, LineEnding::Windows },
        { "\x81\x98", Windows1250, Windows1250 },
        { "\xEF\xBB\xBF\xE9", Hexadecimal, Hexadecimal },
        { allBytes, Undefined, Hexadecimal },
        { std::string(piece - 1, 'x') + "\r\ny", Undefined, Undefined, LineEnding::Windows },
        { std::string(2 * piece + 5, 'x') + "\r\n", Undefined, Undefined, LineEnding::Windows },
        { std::string(piece - 1, 'x') + "\xC3\xA9", Undefined, Utf8 },
        { "\xC3\xA9" + lines(2 * piece) + "\xE9\n", Undefined, Windows1252 },
    };
    for (auto& c : cases)
    {
        SCOPED_TRACE(&c - cases);
        open(c.bytes, c.given);
        EXPECT_EQ(buffer->fileEncoding(), c.found);
        EXPECT_EQ(buffer->lineEnding(), c.ending);
        EXPECT_EQ(buffer->str().find('\r'), std::wstring::npos);
        EXPECT_FALSE(buffer->isDirty() || buffer->isReadOnly());
        buffer->storage().check();

        delete_file((dir / "file").c_str());
        EXPECT_TRUE(buffer->save());
        EXPECT_TRUE(dir.read("file") == c.bytes);
    }
    EXPECT_THAT(questions, IsEmpty());
    EXPECT_THAT(services.shown_errors(), IsEmpty());
}

TEST_F(Files, BytesThatCouldNotBeReadAreOverwrittenOnlyWithConsent)
{
    const std::pair<std::string, FileEncoding> cases[] = { { "\xEF\xBB\xBF\xE9", Undefined },
                                                           { "caf\xE9 x", Utf8 },
                                                           { "a\0b"s, Utf16LE } };
    for (auto& [bytes, encoding] : cases)
    {
        open(bytes, encoding);
        questions.clear();
        agrees = false;
        EXPECT_FALSE(buffer->save());
        EXPECT_EQ(buffer->saveError(), "");
        EXPECT_EQ(dir.read("file"), bytes);

        agrees = true;
        EXPECT_TRUE(buffer->save() && buffer->save());
        EXPECT_THAT(questions, ElementsAre(HasSubstr(path), HasSubstr(path)));
    }
}

TEST_F(Files, WhatACodePageLacksIsSavedAsUtf8)
{
    open("caf\xE9");
    buffer->insertCharacters(0, L"Ж");
    EXPECT_EQ(buffer->description(), L"file •");
    EXPECT_TRUE(buffer->save());
    EXPECT_EQ(dir.read("file"), "Жcafé");
    EXPECT_EQ(buffer->description(TextBuffer::FullPath | TextBuffer::WithEncoding), fromUtf8(path + " (UTF-8)"));
    EXPECT_THAT(services.shown_errors(),
                ElementsAre("Not all characters are representable in Western (Windows 1252), falling back to UTF-8"));
}

TEST_F(Files, ASaveThatFailsLeavesTheFileAndSaysWhy)
{
    struct
    {
        const wchar_t* typed;
        rlim_t room;
        const char* reason;
    } cases[] = {
        { L"x", RLIM_INFINITY, "not hexadecimal digits" },
        { L"A", RLIM_INFINITY, "odd number" },
        { L"ABCD", 3, "File too large" },
    };
    subscribe_to_notifications(this, "did_write_file", [&](const value&) { heard += 'w'; });
    for (auto& c : cases)
    {
        open("\0\1"s);
        buffer->insertCharacters(0, c.typed);
        buffer->addPreSaveCallback(this, [&] { heard = "<"; });
        buffer->addPostSaveCallback(this, [&] { heard += '>'; });
        {
            const full_disk disk(c.room);
            EXPECT_FALSE(buffer->save());
        }
        drain_main_queue();
        EXPECT_EQ(heard, "<>w");
        EXPECT_THAT(buffer->saveError(), testing::AllOf(HasSubstr(path), HasSubstr(c.reason)));
        EXPECT_TRUE(buffer->isDirty());
        EXPECT_EQ(dir.read("file"), "\0\1"s);
    }
    unsubscribe_from_notifications(this);
}

TEST_F(Files, WhatOthersWriteDuringASaveIsOverwrittenOnlyWithConsent)
{
    for (const bool consent : { false, true })
    {
        open("old");
        type("new ");
        buffer->addPreSaveCallback(this, [&] { dir.write("file", "foreign"); });
        agrees = consent;
        questions.clear();
        EXPECT_EQ(buffer->save(), consent);
        EXPECT_EQ(buffer->saveError(), "");
        EXPECT_EQ(dir.read("file"), consent ? "new old" : "foreign");
        EXPECT_EQ(buffer->isDirty(), !consent);
        EXPECT_THAT(questions, ElementsAre(HasSubstr("Has changed on disk")));
    }
}

TEST_F(Files, ALinkLeadsASaveToAnotherFolderOnlyWithConsent)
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

TEST_F(Files, AFileInThePlaceOfALinkIsSavedWithoutAQuestion)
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
TEST_F(Files, ALinkThatWasThereForAMomentLeadsNoSaveAway)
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

TEST_F(Files, NoLinkIsQuickEnoughToLeadASaveAway)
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

TEST_F(Files, ATextThatWasReadThroughANewLinkIsSavedThereWithoutAQuestion)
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

TEST_F(Files, ATextThatAnUndoBringsBackBelongsInItsFolder)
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
TEST_F(Files, ATextFromBeforeAReloadWithinAnActionBelongsInItsFolder)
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

TEST_F(Files, ATextThatARedoBringsBackBelongsInItsFolder)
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
TEST_F(Files, ATextBelongsInTheFolderThatItWasReadFrom)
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

TEST_F(Files, AFormatterThatIsQuickerThanTheEndOfTheSaveIsNoticed)
{
    open("text");
    buffer->insertCharacters(0, L"new ");
    file_info before;
    ASSERT_TRUE(stat_file(path.c_str(), &before));
    std::thread formatter([&] {
        for (file_info now = before; now.inode == before.inode;)
            stat_file(path.c_str(), &now);
        dir.write("file", "formatted");
    });
    EXPECT_TRUE(buffer->save());
    formatter.join();
    EXPECT_TRUE(buffer->source()->hasChanged());
}

TEST_F(Files, OnlyWhatBelongsToTheAdministratorIsSavedAsOne)
{
    if (getuid() != 0)
        GTEST_SKIP() << "Making a file that belongs to somebody else takes the administrator";
    const temp_dir elsewhere;
    chmod(elsewhere.path().c_str(), 0777);
    const std::string copy = elsewhere / "copy";
    chmod(dir.write("pkexec", "#!/bin/sh\n/bin/dd \"$3\" of=" + copy + " && echo \"$3\" > " + copy + ".from\n").c_str(),
          0755);
    const std::string pathBefore = getenv("PATH");
    setenv("PATH", dir.path().c_str(), true);
    open("old");
    type("new ");

    constexpr struct
    {
        uid_t owner, folderOwner;
        mode_t folderMode;
        bool safe;
    } cases[] = {
        { OrdinaryUser::nobody, 0, 0755, false },
        { 0, OrdinaryUser::nobody, 0755, false },
        { 0, 0, 0775, false }, // as an access list that lets somebody write also shows
        { 0, 0, 0757, false },
        { 0, 0, 0755, true },
        { 0, 0, 01777, true },
    };
    for (const auto& c : cases)
    {
        fs::remove(copy);
        ASSERT_EQ(chown(path.c_str(), c.owner, c.owner) | chmod(path.c_str(), 0444), 0);
        ASSERT_EQ(chown(dir.path().c_str(), c.folderOwner, c.folderOwner) | chmod(dir.path().c_str(), c.folderMode), 0);
        const OrdinaryUser user;
        EXPECT_EQ(buffer->save(), c.safe);
        EXPECT_EQ(fs::exists(copy), c.safe);
    }
    EXPECT_EQ(elsewhere.read("copy"), "new old");
    const std::string temporary = elsewhere.read("copy.from");
    EXPECT_THAT(temporary, testing::MatchesRegex("if=/tmp/corv tmp .{6}\\.txt\n"));
    EXPECT_FALSE(fs::exists(temporary.substr(3, temporary.size() - 4)));
    setenv("PATH", pathBefore.c_str(), true);
}

TEST_F(Files, OnlyAMissingFileOpensAsAnEmptyDocument)
{
    beginOpening();
    EXPECT_FALSE(buffer->save());
    finishReading();
    type("new");
    EXPECT_TRUE(buffer->save());
    EXPECT_EQ(dir.read("file"), "new");
    EXPECT_THAT(services.shown_errors(), IsEmpty());

    const std::pair<const char*, std::function<void()>> obstacles[] = {
        { "Is a directory", [&] { fs::create_directory(path); } },
        { "Operation not supported", [&] { mkfifo(path.c_str(), 0666); } },
        { "Permission denied", [&] { chmod(dir.write("file", "secret").c_str(), 0222); } },
    };
    for (auto& [reason, prepare] : obstacles)
    {
        fs::remove(path);
        prepare();
        const OrdinaryUser user;
        beginOpening();
        finishReading();
        EXPECT_THAT(services.shown_errors(), testing::Contains("Unable to read " + path + ": " + reason));
        EXPECT_TRUE(buffer->isReadOnly());
        EXPECT_FALSE(buffer->save());
    }

    chmod(path.c_str(), 0666);
    buffer->revert();
    finishReading();
    EXPECT_EQ(buffer->str(), L"secret");
    EXPECT_FALSE(buffer->isReadOnly() || buffer->isDirty());
}

TEST_F(Files, AReadThatFailsHalfWayGivesNoPartOfTheText)
{
    dir.write("file", lines(3 * piece));
    beginOpening(Undefined, [&](auto, auto&) { breakOpenFile(); });
    finishReading();
    EXPECT_THAT(services.shown_errors(), ElementsAre(HasSubstr(path)));
    EXPECT_EQ(buffer->size(), 0);
    EXPECT_FALSE(buffer->save());

    fs::rename(path, dir / "renamed");
    buffer->softAssociate(std::make_unique<FileBufferSource>(fromUtf8(dir / "renamed"), Undefined));
    EXPECT_FALSE(buffer->save());
}

TEST_F(Files, AFileThatGrowsOrVanishesMeanwhileIsReadToItsEnd)
{
    const std::string bytes = lines(2 * piece);
    for (bool grows : { true, false })
    {
        dir.write("file", bytes);
        NotificationManager::instance()->clearStatusMessage();
        beginOpening(Undefined, [&](auto, auto&) {
            if (grows)
                std::ofstream(path, std::ios::app) << "more";
            else
                fs::remove(path);
        });
        finishReading();
        EXPECT_TRUE(toUtf8(buffer->str()) == bytes + (grows ? "more" : ""));
        EXPECT_THAT(toUtf8(NotificationManager::instance()->statusMessage()), HasSubstr(path));
        EXPECT_EQ(static_cast<FileBufferSource*>(buffer->source())->fileInfo.size, std::ssize(bytes));
    }
}

TEST_F(Files, TheFirstLineChoosesTheGrammar)
{
    const std::wstring script = fromUtf8(services.add_grammar("Script", grammar_xml::grammar("source.script", {})));
    dir.write("file", "\r\n\r\n#!/bin/script\r\nrest");
    beginOpening(Undefined, [&](zevur::usubstring line, std::wstring& syntax) {
        EXPECT_EQ(line, L"#!/bin/script");
        syntax = script;
    });
    finishReading();
    EXPECT_TRUE(buffer->matchSelector(0, "source.script"));

    // A choice that is made while the file is read outlasts the read.
    const std::wstring other = fromUtf8(services.add_grammar("Other", grammar_xml::grammar("source.other", {})));
    buffer->revert();
    buffer->storage().syntax(other);
    finishReading();
    EXPECT_TRUE(buffer->matchSelector(0, "source.other"));
}

TEST_F(Files, AReadMayBeCancelledAtAnyMoment)
{
    const std::string bytes = lines(3 * piece);
    dir.write("file", bytes);
    random_input random(1);
    do
    {
        bool cancelled = false;
        const auto cancel = [&] {
            random.one_in(2) ? buffer->cancelRead() : buffer->clear(false);
            cancelled = true;
        };
        const bool atFirstLine = random.one_in(3);
        beginOpening(Undefined, [&](auto, auto&) {
            EXPECT_FALSE(cancelled);
            if (atFirstLine)
                cancel();
        });
        const float progress = float(random.below(4)) / 4;
        ASSERT_TRUE(run_until([&] { return buffer->readProgress() >= progress; }));
        if (buffer->isReading())
            cancel();
        waitForReaders();

        EXPECT_EQ(buffer->size(), cancelled ? 0 : std::ssize(bytes));
        EXPECT_EQ(buffer->save(), !cancelled);
        ASSERT_TRUE(dir.read("file") == bytes);
    } while (random.has_time());
}

TEST_F(Files, LongOnesThatWaitForTheirGrammarLetAShortOnePass)
{
    std::vector<SP<TextBuffer>> buffers;
    const auto beginReading = [&](size_t lineCount) {
        const std::string file = dir.write(std::to_string(lineCount), std::string(lineCount, '\n'));
        buffers.emplace_back(new TextBuffer)->associate(std::make_unique<FileBufferSource>(fromUtf8(file), Undefined));
    };
    {
        const GrammarTurn somebodyReads(buffer->storage().syntax().get());
        for (size_t i = 0; i < 6; ++i)
            beginReading(piece + i);
        beginReading(7);
        ASSERT_TRUE(run_until([&] { return !buffers.back()->isReading(); }));
        EXPECT_EQ(std::ranges::count_if(buffers, &TextBuffer::isReading), 6);
    }
    ASSERT_TRUE(run_until([&] { return std::ranges::none_of(buffers, &TextBuffer::isReading); }));
    for (size_t i = 0; i < 6; ++i)
        EXPECT_EQ(buffers[i]->countNewlines(), piece + i);
}

TEST_F(Files, RestoredContentsTakeThePlaceOfTheFileOnce)
{
    const std::string contents = lines(100'000);
    auto source = std::make_unique<FileBufferSource>(fromUtf8(dir.write("file", "on disk")), Undefined);
    source->setContents(contents);
    buffer->associate(std::move(source));
    finishReading();
    EXPECT_TRUE(toUtf8(buffer->str()) == contents);
    buffer->revert();
    finishReading();
    EXPECT_EQ(buffer->str(), L"on disk");

    buffer->associate(std::make_unique<FileBufferSource>(L"", Undefined));
    finishReading();
    EXPECT_EQ(buffer->source(), nullptr);
    EXPECT_EQ(buffer->description(), L"untitled");
}

TEST_F(Files, ARevertIsOneUndoStep)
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

        buffer->undo();
        EXPECT_EQ(buffer->str(), edited);
        EXPECT_TRUE(buffer->isDirty());
        buffer->redo();
        EXPECT_EQ(buffer->str(), L"nÃ©w");
        EXPECT_FALSE(buffer->isDirty());
    }
}

TEST_F(Files, ARevertThatFailsKeepsTextAndHistoryAsUnsaved)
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
    buffer->undo();
    EXPECT_EQ(buffer->str(), L"old");
}

TEST_F(Files, ARevertToAFileThatHasGoneKeepsTheTextAsTheOnlyCopy)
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

TEST_F(Files, AReloadOfAFileThatIsWrittenAnewMeanwhileIsPutOffOnce)
{
    const std::string old = "one\ntwo\n", fresh = "first\none\ntwo\n";
    open(old);
    const auto reload = [&](const std::string& during) {
        dir.write("file", "o");
        static_cast<FileBufferSource*>(buffer->source())->firstLineCallback = [=, this](auto, auto&) {
            dir.write("file", during);
        };
        buffer->revert();
        finishReading();
        return toUtf8(buffer->str());
    };
    EXPECT_EQ(reload(fresh), old);
    EXPECT_TRUE(buffer->source()->hasChanged());
    // Some files are written all the time.
    EXPECT_EQ(reload(fresh), "o");
}

TEST_F(Files, UndoingAReloadBringsBackWhatCouldBeRedone)
{
    open("old");
    type("x");
    buffer->undo();
    dir.write("file", "new text");
    buffer->revert();
    finishReading();
    EXPECT_FALSE(buffer->canRedo());
    buffer->undo();
    EXPECT_EQ(buffer->str(), L"old");
    buffer->redo();
    EXPECT_EQ(buffer->str(), L"xold");
    buffer->undo();
    buffer->undo();
    EXPECT_EQ(buffer->str(), L"old");
}

TEST_F(Files, AReloadCanBeRedoneWhenOnlyTheCaretWouldBeOtherwise)
{
    open("old");
    type("x");
    moveTo(0);
    buffer->undo();
    buffer->redo();
    ASSERT_TRUE(buffer->canSoftRedo());
    dir.write("file", "new text");
    buffer->revert();
    finishReading();
    buffer->undo();
    ASSERT_EQ(buffer->str(), L"xold");
    buffer->redo();
    EXPECT_EQ(buffer->str(), L"new text");
}

TEST_F(Files, WhatWasTypedAfterAReloadCanBeRedone)
{
    open("old");
    type("x");
    buffer->undo();
    dir.write("file", "new text");
    buffer->revert();
    finishReading();
    type("typed");
    buffer->undo();
    buffer->undo();
    EXPECT_EQ(buffer->str(), L"old");
    buffer->redo();
    buffer->redo();
    EXPECT_EQ(buffer->str(), L"typednew text");
}

TEST_F(Files, WhatIsGluedToAReloadCanBeRedone)
{
    open("old");
    type("x");
    buffer->undo();
    buffer->markUndoGroupsForGluing();
    dir.write("file", "new text");
    buffer->revert();
    finishReading();
    type("typed ");
    buffer->glueMarkedUndoGroups();
    buffer->undo();
    EXPECT_EQ(buffer->str(), L"old");
    buffer->redo();
    EXPECT_EQ(buffer->str(), L"typed new text");
}

TEST_F(Files, ATextThatUndoTakesBackFromAReloadIsSavedAsItWasRead)
{
    const std::string dump = "\0\1"s, legacy = "caf\xE9\r\nx", lossy = "\xEF\xBB\xBF\xE9";
    for (const std::string& before : { dump, legacy, lossy })
    {
        open(before);
        dir.write("file", "caf\xC3\xA9\n");
        buffer->revert();
        finishReading();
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

TEST_F(Files, AReloadLeavesCaretsMarksAndFoldsInTheirLines)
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
        { "f(a)\ng\nh(b)\n", "  f(a)\ng\n  h(c)\n", { 2, 8, 10 }, { 4, 10, 14 }, 5, 7 },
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

        dir.write("file", c.fresh);
        buffer->revert();
        finishReading();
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

TEST_F(Files, TheDefaultEncodingIsForNewDocumentsAlone)
{
    const std::string script = "#!/bin/sh\n";
    const std::pair<std::function<void()>, std::string> cases[] = {
        { [&] { open(script); }, script },
        { [&] { dir.write("file", "old"), restore(script); }, script },
        { [&] { fs::remove(path), restore(script); }, "\xEF\xBB\xBF" + script },
        { [&] { fs::remove(path), beginOpening(), finishReading(), type(script); }, "\xEF\xBB\xBF" + script },
    };
    agrees = true; // to replace "old"
    for (auto& [prepare, saved] : cases)
    {
        start(L"");
        prepare();
        buffer->options.defaultEncoding = Utf8WithBom;
        EXPECT_TRUE(buffer->save());
        EXPECT_EQ(dir.read("file"), saved);
    }
}

TEST_F(Files, AnEncodingThatWasChosenOutlastsAReload)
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
