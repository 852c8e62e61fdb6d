#include "tests/zuradev/ui/text/buffer/files_test.h"

#include "tests/support/full_disk.h"
#include "tests/support/random_input.h"
#include "tests/zuradev/ui/text/lexer/grammar_xml.h"
#include "ui/model/notifications.h"
#include "zuradev/ui/text/encoding/decoder.h"
#include "zuradev/ui/text/syntax/new_syntax.h"

#include <fcntl.h>
#include <filesystem>
#include <fstream>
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

struct Files : FilesTest
{
    // As a session does with unsaved text.
    void restore(const std::string& contents)
    {
        auto source = std::make_unique<FileBufferSource>(fromUtf8(path), Undefined);
        source->setContents(contents);
        buffer->associate(std::move(source));
        finishReading();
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

    open("old");
    buffer->addPreSaveCallback(this, [&] { dir.write("file", "foreign"); });
    questions.clear();
    EXPECT_FALSE(buffer->save()) << "there is nothing that only the document has";
    EXPECT_EQ(dir.read("file"), "foreign");
    EXPECT_THAT(questions, testing::IsEmpty());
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
    EXPECT_EQ(buffer->source()->noteChange(), BufferSource::ForeignChange::New);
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
        EXPECT_EQ(static_cast<FileBufferSource*>(buffer->source())->record.file->size, std::ssize(bytes));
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
