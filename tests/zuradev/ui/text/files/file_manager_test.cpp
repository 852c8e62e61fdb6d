#include "base/file.h"
#include "tests/support/main_loop.h"
#include "tests/support/package_fixture.h"
#include "ui/settings/startup_cache.h"
#include "zuradev/core/wide_string.h"
#include "zuradev/ui/text/files/package_files.h"
#include "zuradev/ui/text/files/test_file_system.h"

#include <gmock/gmock.h>

#include <filesystem>

using testing::ElementsAre;
using zevur::FileManager;

namespace
{

using Changes = std::vector<std::string>;

std::string load(FileManager& manager, const std::wstring& name)
{
    const SP<zevur::MemoryBlock> block = manager.load(name);
    return block ? block->view().str() : "null";
}

SP<FileManager::FileWatch> record(const wchar_t* pattern, unsigned reasons, Changes* changes)
{
    const auto callback = [](const std::wstring& name, FileManager::WatchCallbackReason reason, void* data) {
        static_cast<Changes*>(data)->push_back(std::to_string(reason) + " " + toUtf8(name));
    };
    return make_sp<FileManager::FileWatch>(FileManager::instance()->addFileWatch(pattern, reasons, callback, changes));
}

std::unique_ptr<test_file_system> fileSystemIn(const std::string& folder)
{
    const std::string before = get_current_directory();
    set_current_directory((folder + "/res").c_str());
    auto fs = std::make_unique<test_file_system>();
    set_current_directory(before.c_str());
    return fs;
}

TEST(FileManager, ServesThePackages)
{
    package_fixture packages;
    FileManager& manager = *FileManager::instance();
    packages.write("User/é.grammar", "text");
    packages.write("Zed/sub/b.GRAMMAR", "");
    packages.write("Zed/\xFF.grammar", "");
    packages.write("Zed/other", "");

    EXPECT_EQ(load(manager, L"Packages/User/é.grammar"), "text");
    EXPECT_EQ(load(manager, L"Packages/Zed/other"), "");
    for (const wchar_t* name : { L"Packages/User/none", L"Packages/User", L"packages/Zed/other", L"Zed/other" })
        EXPECT_EQ(load(manager, name), "null") << toUtf8(name);

    EXPECT_EQ(toUtf8(manager.getRealPath(L"Packages/User/none")), packages.folder / "User/none");
    EXPECT_EQ(manager.getRealPath(L"/etc/hosts"), L"");
    EXPECT_EQ(toNativePath(L"/etc/hosts"), L"/etc/hosts");
    EXPECT_EQ(toNativePath(L"Packages/User/../../hosts"), L"");

    std::vector<std::wstring> found = { L"Z", L"Packages/User/é.grammar" };
    manager.recurseFindFiles(L"Packages/Default/", L"*.grammar", found);
    manager.recurseFindFiles(L"Elsewhere/", L"*", found);
    EXPECT_THAT(found, ElementsAre(L"Packages/User/é.grammar", L"Packages/Zed/sub/b.GRAMMAR", L"Z"));
}

TEST(FileManager, LoadsThroughTheStartupCache)
{
    package_fixture packages;
    const std::string path = packages.write("User/a", "old");
    init_startup_cache((packages.folder / "Startup.cache").c_str(), {});
    EXPECT_EQ(load(*FileManager::instance(), L"Packages/User/a"), "old");

    const auto stamp = std::filesystem::last_write_time(path);
    std::filesystem::last_write_time(packages.folder.write("User/a", "new"), stamp);
    EXPECT_EQ(load(*FileManager::instance(), L"Packages/User/a"), "old");
    write_startup_cache();
    EXPECT_EQ(load(*FileManager::instance(), L"Packages/User/a"), "new");
}

TEST(FileManager, CallsTheWatchesWhosePatternAndReasonFit)
{
    Changes all, modified;
    SP<FileManager::FileWatch> outlivesTheManager;
    package_fixture packages;
    outlivesTheManager = record(L"Packages/*.py", FileManager::AnyReason, &all);
    auto watch = record(L"*.PY", FileManager::Modified, &modified);

    packages.write("P/sub/a.py", "");
    packages.write("P/sub/other", "");
    packages.folder.write("P/sub/a.py", "pass");
    EXPECT_TRUE(run_until([&] { return !modified.empty(); }));
    drain_main_queue(); // a listing that is still under way could see the next write as two changes
    watch.reset();
    packages.write("P/sub/a.py", "");
    packages.remove("P");

    EXPECT_THAT(modified, ElementsAre("1 Packages/P/sub/a.py"));
    EXPECT_THAT(all, ElementsAre("2 Packages/P/sub/a.py", "1 Packages/P/sub/a.py", "1 Packages/P/sub/a.py",
                                 "4 Packages/P/sub/a.py"));
}

TEST(FileManager, SkipsAWatchThatAnEarlierOneRemoves)
{
    zevur::FileManagerImpl manager;
    const auto removeBoth = [](const std::wstring&, FileManager::WatchCallbackReason, void* data) {
        static_cast<FileManager*>(data)->removeFileWatch(1);
        static_cast<FileManager*>(data)->removeFileWatch(2);
    };
    const auto fail = [](const std::wstring&, FileManager::WatchCallbackReason, void*) { FAIL(); };
    FileManager* data = &manager;
    EXPECT_EQ(manager.addFileWatch(L"*", FileManager::AnyReason, removeBoth, data), 1u);
    EXPECT_EQ(manager.addFileWatch(L"*", FileManager::AnyReason, fail, data), 2u);
    manager.notifyChangedFile(L"a", FileManager::Created);
    EXPECT_EQ(manager.addFileWatch(L"*", FileManager::AnyReason, fail, data), 3u);
}

TEST(FileManager, AsksTheLongestPrefixFirst)
{
    const temp_dir folder;
    folder.write("outer/res/B/both.x", "outer");
    folder.write("outer/res/B/outer.x", "outer");
    folder.write("inner/res/both.x", "inner");
    zevur::FileManagerImpl manager;
    manager.addFileSystem(L"A/", fileSystemIn(folder / "outer"));
    manager.addFileSystem(L"A/B", fileSystemIn(folder / "inner"));

    EXPECT_EQ(load(manager, L"A/B/both.x"), "inner");
    EXPECT_EQ(load(manager, L"A/B/outer.x"), "outer");
    EXPECT_TRUE(manager.getRealPath(L"A/B/outer.x").ends_with(L"/outer/res/B/outer.x"));
    EXPECT_TRUE(manager.getRealPath(L"A/B/none").ends_with(L"/inner/res/none"));
    std::vector<std::wstring> found;
    manager.recurseFindFiles(L"A/B/", L"*.x", found);
    EXPECT_THAT(found, ElementsAre(L"A/B/both.x", L"A/B/outer.x"));
}

} // namespace
