#include "base/file.h"
#include "base/file_writer.h"
#include "base/private_file.h"
#include "tests/support/as_plain_user.h"
#include "tests/support/full_disk.h"
#include "tests/support/temp_dir.h"

#include <csignal>
#include <fcntl.h>
#include <filesystem>
#include <gtest/gtest.h>
#include <linux/filter.h>
#include <linux/posix_acl.h>
#include <linux/posix_acl_xattr.h>
#include <linux/seccomp.h>
#include <sys/prctl.h>
#include <sys/stat.h>
#include <sys/syscall.h>
#include <sys/xattr.h>
#include <thread>

namespace fs = std::filesystem;
using namespace std::string_literals;

namespace
{

struct stat status_of(const std::string& path)
{
    struct stat status = {};
    stat(path.c_str(), &status);
    return status;
}

// Runs the function on a thread that has these rules for its system calls.
void with_rules(std::vector<sock_filter> rules, const std::function<void()>& function)
{
    std::thread([&] {
        const sock_fprog program = { static_cast<unsigned short>(rules.size()), rules.data() };
        ASSERT_EQ(prctl(PR_SET_NO_NEW_PRIVS, 1, 0, 0, 0), 0);
        ASSERT_EQ(prctl(PR_SET_SECCOMP, SECCOMP_MODE_FILTER, &program), 0);
        function();
    }).join();
}

// Every system call of that number fails as on a broken disk, or ends the process.
void with_failing_call(uint32_t number, const std::function<void()>& function,
                       uint32_t outcome = SECCOMP_RET_ERRNO | EIO)
{
    with_rules(
        {
            BPF_STMT(BPF_LD | BPF_W | BPF_ABS, offsetof(seccomp_data, nr)),
            BPF_JUMP(BPF_JMP | BPF_JEQ | BPF_K, number, 0, 1),
            BPF_STMT(BPF_RET | BPF_K, outcome),
            BPF_STMT(BPF_RET | BPF_K, SECCOMP_RET_ALLOW),
        },
        function);
}

// As on a file system that has no files without a name.
void without_nameless_files(const std::function<void()>& function)
{
    with_rules(
        {
            BPF_STMT(BPF_LD | BPF_W | BPF_ABS, offsetof(seccomp_data, nr)),
            BPF_JUMP(BPF_JMP | BPF_JEQ | BPF_K, SYS_openat, 0, 3),
            BPF_STMT(BPF_LD | BPF_W | BPF_ABS, offsetof(seccomp_data, args[2])),
            BPF_JUMP(BPF_JMP | BPF_JSET | BPF_K, O_TMPFILE & ~O_DIRECTORY, 0, 1),
            BPF_STMT(BPF_RET | BPF_K, SECCOMP_RET_ERRNO | EOPNOTSUPP),
            BPF_STMT(BPF_RET | BPF_K, SECCOMP_RET_ALLOW),
        },
        function);
}

class FileWriter : public testing::Test
{
protected:
    FileWriter() { chmod(dir.path().c_str(), 0777); }

    bool save(const std::string& path, std::string_view text = "new")
    {
        return write_file(path.c_str(), text.data(), text.size(), &reason);
    }
    ptrdiff_t entry_count() const { return std::distance(fs::directory_iterator(dir.path()), {}); }

    const temp_dir dir;
    const std::string file = dir.write("file", "the old contents");
    std::string reason;
};

} // namespace

TEST_F(FileWriter, ReplacesTheTargetOfALinkAndKeepsItsRights)
{
    fs::create_symlink("file", dir / "link");
    ASSERT_TRUE(getuid() != 0 || chown(file.c_str(), nobody, nobody) == 0);
    chmod(file.c_str(), 0750);
    const struct stat before = status_of(file);

    ASSERT_TRUE(save(dir / "link"));
    const struct stat after = status_of(file);
    EXPECT_EQ(dir.read("file"), "new");
    EXPECT_TRUE(fs::is_symlink(dir / "link"));
    EXPECT_NE(after.st_ino, before.st_ino);
    EXPECT_EQ(std::tie(after.st_mode, after.st_uid, after.st_gid),
              std::tie(before.st_mode, before.st_uid, before.st_gid));
    EXPECT_EQ(entry_count(), 2);
}

TEST_F(FileWriter, KeepsTheAccessListOfTheFileAndNotThatOfItsFolder)
{
    const struct
    {
        uint32_t version = POSIX_ACL_XATTR_VERSION;
        posix_acl_xattr_entry entries[5] = {
            { ACL_USER_OBJ, ACL_READ | ACL_WRITE },
            { ACL_USER, ACL_READ, getuid() },
            { ACL_GROUP_OBJ },
            { ACL_MASK, ACL_READ },
            { ACL_OTHER },
        };
    } list;
    const char* access_list = "system.posix_acl_access";
    if (setxattr(dir.path().c_str(), "system.posix_acl_default", &list, sizeof list, 0) != 0)
        GTEST_SKIP() << "no access lists here: " << system_error_text(errno);

    ASSERT_TRUE(save(file));
    EXPECT_EQ(getxattr(file.c_str(), access_list, nullptr, 0), -1);

    ASSERT_EQ(setxattr(file.c_str(), access_list, &list, sizeof list, 0), 0);
    ASSERT_TRUE(save(file));
    EXPECT_EQ(getxattr(file.c_str(), access_list, nullptr, 0), ssize_t(sizeof list));
}

TEST_F(FileWriter, CreatesAFileWithTheUsualRights)
{
    fs::create_symlink("not yet", dir / "link");
    ASSERT_TRUE(save(dir / "link"));
    EXPECT_EQ(dir.read("not yet"), "new");
    EXPECT_EQ(status_of(dir / "not yet").st_mode, status_of(file).st_mode);

    EXPECT_FALSE(save(dir / "no folder/file"));
    EXPECT_EQ(reason, "No such file or directory");
    EXPECT_FALSE(save(dir.path()));
}

TEST_F(FileWriter, AFullDiskOrAMissingCommitLeavesTheOldFile)
{
    EXPECT_TRUE(file_writer(file.c_str()).write("abandoned", 9));
    {
        const full_disk full(100);
        EXPECT_FALSE(save(file, std::string(200, 'x')));
    }
    EXPECT_EQ(reason, "File too large");
    EXPECT_EQ(dir.read("file"), "the old contents");
    EXPECT_EQ(entry_count(), 1);
}

TEST_F(FileWriter, AFaultOfTheDiskIsNeitherASuccessNorAReasonToWriteInPlace)
{
    fs::create_symlink("file", dir / "link");
    for (const uint32_t call : { SYS_newfstatat, SYS_readlink, SYS_fchown, SYS_fchmod, SYS_fsync, SYS_rename })
    {
        bool saved = true;
        with_failing_call(call, [&] { saved = save(dir / "link"); });

        EXPECT_FALSE(saved) << call;
        EXPECT_EQ(reason, "Input/output error") << call;
        EXPECT_EQ(dir.read("file"), "the old contents") << call;
        EXPECT_TRUE(fs::is_symlink(dir / "link")) << call;
        EXPECT_EQ(entry_count(), 2) << call;
    }
}

TEST_F(FileWriter, AKillBeforeTheCommitWouldLeaveNothingBehind)
{
    if (!unique_fd(open(dir.path().c_str(), O_WRONLY | O_TMPFILE, 0600)))
        GTEST_SKIP() << "no files without a name here";

    file_writer writer(file.c_str());
    writer.write("new", 3);
    EXPECT_EQ(entry_count(), 1);
}

TEST_F(FileWriter, TakesAwayWhatAKillBeforeTheRenameHasLeft)
{
    const auto die_in_rename = [this] {
        with_failing_call(
            SYS_rename, [this] { save(file); }, SECCOMP_RET_KILL_PROCESS);
    };
    EXPECT_EXIT(die_in_rename(), testing::KilledBySignal(SIGSYS), "");
    EXPECT_EQ(dir.read("file"), "the old contents");
    EXPECT_EQ(entry_count(), 2);

    ASSERT_TRUE(save(file));
    EXPECT_EQ(entry_count(), 1);
}

TEST_F(FileWriter, SeveralMaySaveOneFileAtOnce)
{
    std::mutex lock;
    std::set<std::string> faults;
    const auto save_often = [&] {
        for (int i = 0; i < 300; ++i)
            if (std::string fault; !write_file(file.c_str(), "new", 3, &fault))
            {
                const std::lock_guard guard(lock);
                faults.insert(fault);
            }
    };
    without_nameless_files([&] {
        std::vector<std::jthread> writers;
        for (int i = 0; i < 6; ++i)
            writers.emplace_back(save_often);
    });
    EXPECT_EQ(faults, std::set<std::string>());
    EXPECT_EQ(dir.read("file"), "new");
    EXPECT_EQ(entry_count(), 1);
}

TEST_F(FileWriter, ClosesAFileToOtherUsers)
{
    for (const std::string& path : { file, dir / "fresh" })
    {
        EXPECT_TRUE(write_private_file(path.c_str(), "new", 3, &reason));
        EXPECT_EQ(status_of(path).st_mode & ALLPERMS, 0600u);
    }
}

TEST_F(FileWriter, KeepsPrivateWhatGoesIntoAFileOfAnotherUser)
{
    if (getuid() != 0)
        GTEST_SKIP() << "only root has files of several users";
    chmod(file.c_str(), 0666);
    const as_plain_user user;
    ASSERT_TRUE(write_private_file(file.c_str(), "new", 3, &reason)) << reason;
    EXPECT_EQ(status_of(file).st_uid, nobody);
    EXPECT_EQ(status_of(file).st_mode & ALLPERMS, 0600u);
}

TEST_F(FileWriter, WritesNothingUnaskedThroughALink)
{
    fs::create_symlink("file", dir / "link");
    fs::create_symlink("not yet", dir / "dangling");
    fs::create_hard_link(file, dir / "twin");
    for (const char* name : { "link", "dangling", "twin" })
    {
        EXPECT_TRUE(write_file_unasked((dir / name).c_str(), "new", 3, &reason)) << reason;
        EXPECT_EQ(dir.read(name), "new");
        EXPECT_FALSE(fs::is_symlink(dir / name)) << name;
    }
    EXPECT_EQ(dir.read("file"), "the old contents");
    EXPECT_EQ(entry_count(), 4);

    chmod(file.c_str(), 0640);
    EXPECT_TRUE(write_file_unasked(file.c_str(), "new", 3));
    EXPECT_EQ(status_of(file).st_mode & ALLPERMS, 0640u);
}

TEST_F(FileWriter, StaysBelowAFolder)
{
    dir.write("inside/a/file", "old");
    dir.write("outside/file", "old");
    fs::create_directory_symlink("inside", dir / "way in");
    fs::create_directory_symlink("../outside", dir / "inside/way out");
    const struct
    {
        const char* name;
        bool written;
    } cases[] = {
        { "new", true },      { "a/file", true },    { "/a/./new", true },     { "way out/file", false },
        { "../file", false }, { "a/../new", false }, { "a/missing/x", false }, { "..", false },
    };
    for (const auto& c : cases)
        EXPECT_EQ(write_cache_below((dir / "way in").c_str(), c.name, "new", 3), c.written) << c.name;
    EXPECT_EQ(dir.read("inside/a/file"), "new");
    EXPECT_EQ(dir.read("outside/file"), "old");
    EXPECT_EQ(dir.read("file"), "the old contents");
}

TEST_F(FileWriter, KeepsHardLinksTogether)
{
    fs::create_hard_link(file, dir / "twin");
    ASSERT_TRUE(save(file));
    EXPECT_EQ(dir.read("twin"), "new");
    EXPECT_EQ(entry_count(), 2);
}

TEST_F(FileWriter, WritesInPlaceIntoAnOpenFileThatHasLostItsName)
{
    const unique_fd held(open(file.c_str(), O_RDONLY));
    fs::remove(file);
    ASSERT_TRUE(save("/proc/self/fd/" + std::to_string(held.get()))) << reason;
    char contents[32] = {};
    read_fully(held.get(), contents, sizeof contents - 1);
    EXPECT_STREQ(contents, "new");
    EXPECT_EQ(entry_count(), 0);
}

TEST_F(FileWriter, KeepsTheCopyWhenWritingInPlaceFails)
{
    fs::create_hard_link(file, dir / "twin");
    {
        file_writer writer(file.c_str());
        writer.write(std::string(200, 'x').data(), 200);
        const full_disk full(100);
        EXPECT_FALSE(writer.commit());
        reason = writer.failure();
    }
    const size_t name = reason.find(dir / ".corvane-");
    ASSERT_NE(name, std::string::npos) << reason;
    EXPECT_EQ(dir.read(reason.substr(name + dir.path().size() + 1, reason.size() - name - dir.path().size() - 2)),
              std::string(200, 'x'));
}

TEST_F(FileWriter, WritesInPlaceWhereTheFolderOrTheOwnerForbidsARename)
{
    chmod(file.c_str(), 0666);
    const uid_t owner = status_of(file).st_uid;
    for (mode_t folder_mode : { 0555, 0777 })
    {
        chmod(dir.path().c_str(), folder_mode);
        const as_plain_user user;
        ASSERT_TRUE(save(file, std::to_string(folder_mode))) << reason;
        EXPECT_EQ(dir.read("file"), std::to_string(folder_mode));
        EXPECT_EQ(status_of(file).st_uid, owner);
        EXPECT_EQ(entry_count(), 1);
    }
}

TEST_F(FileWriter, NeverReplacesAReadOnlyFile)
{
    chmod(file.c_str(), 0444);
    const as_plain_user user;
    EXPECT_FALSE(save(file));
    EXPECT_EQ(reason, "Permission denied");
    EXPECT_EQ(dir.read("file"), "the old contents");
}

TEST_F(FileWriter, WaitsForAReaderWhoHasLeasedTheFile)
{
    unique_fd reader(open(file.c_str(), O_RDONLY));
    ASSERT_EQ(fcntl(reader.get(), F_SETSIG, SIGURG), 0);
    ASSERT_EQ(fcntl(reader.get(), F_SETLEASE, F_RDLCK), 0);
    std::thread polite([&] {
        while (fcntl(reader.get(), F_GETLEASE) == F_RDLCK)
            std::this_thread::yield();
        reader.close();
    });
    EXPECT_TRUE(save(file)) << reason;
    polite.join();
}

TEST_F(FileWriter, WritesIntoAPipeAndDoesNotWaitForAReader)
{
    const std::string pipe = dir / "pipe";
    ASSERT_EQ(mkfifo(pipe.c_str(), 0600), 0);
    EXPECT_FALSE(save(pipe));

    const unique_fd reader(open(pipe.c_str(), O_RDONLY | O_NONBLOCK));
    ASSERT_TRUE(save(pipe)) << reason;
    char received[8] = {};
    EXPECT_EQ(read_fully(reader.get(), received, sizeof received), 3);
    EXPECT_TRUE(fs::is_fifo(pipe));
}
