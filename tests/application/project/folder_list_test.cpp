#include "application/project/folder_list.h"
#include "base/path.h"
#include "tests/support/main_loop.h"
#include "tests/support/package_fixture.h"
#include "tests/support/value_literal.h"
#include "ui/table/table_data_source.h"
#include "ui/widgets/label_control.h"
#include "zuradev/core/notification_manager.h"

#include <gmock/gmock.h>

#include <filesystem>

namespace
{

class FolderList : public testing::Test
{
protected:
    FolderList() { renew(); }
    ~FolderList() override { drain_main_queue(); }

    void renew()
    {
        list = make_sp<folder_list>(services.file_system(), patterns);
        list->on_folders_changed = [this] { changes++; };
    }

    void read(const std::string& entries, const std::string& base)
    {
        list->read_from_value(parsed(entries), base);
        drain_main_queue();
    }

    // The labels, each behind a dot for every level.
    std::string rows() const
    {
        table_data_source& source = *list->get_data_source();
        std::string text;
        for (int row = 0; row < source.get_num_rows(); row++)
            text += (row ? " " : "") + std::string(size_t(source.get_row_indentation_level(row)), '.') +
                    dynamic_cast<label_control&>(*source.create_control(row)).get_text();
        return text;
    }

    const std::wstring& status() const { return NotificationManager::instance()->statusMessage(); }

    package_fixture services;
    const temp_dir files;
    const SP<settings> patterns = make_sp<settings>();
    SP<folder_list> list;
    int changes = 0;
};

} // namespace

TEST_F(FolderList, ReadsAndWritesItsEntries)
{
    const std::string in_home = convert_from_native_path("~/no such folder");
    const struct
    {
        std::string read;
        std::string written; // after a detour through a session
    } cases[] = {
        { "[{'path': 'src'}, {'path': './src/'}, {'path': '/no/p/src'}]", "[{'path': 'src'}]" },
        { "[{'path': '.'}, {'path': '../pq'}, {'path': '/no/P/src//'}]",
          "[{'path': '/no/p'}, {'path': '/no/pq'}, {'path': '/no/P/src'}]" },
        { "[{'path': 'a'}, {'path': 'A'}]", "[{'path': 'a'}, {'path': 'A'}]" },
        { "[{'path': '~/no such folder'}]", "[{'path': '" + in_home + "'}]" },
        { "[{'path': './~'}]", "[{'path': '/no/p/~'}]" },
        { "[3, {}, {'path': ''}, {'path': 4}, {'path': 'a', 'name': 5, 'file_exclude_patterns': ['*.o', 6]}]",
          "[{'path': 'a', 'name': 5, 'file_exclude_patterns': ['*.o', 6]}]" },
        { "{'mount_points': ['/no/a', 3, '/no/b']}", "[{'path': '/no/a'}, {'path': '/no/b'}]" },
        { "{'path': 'a'}", "[]" },
        { "'a'", "[]" },
    };
    patterns->values["folder_exclude_patterns"] = parsed("['never written']");
    for (const auto& c : cases)
    {
        renew();
        read(c.read, "/no/p");
        value session, written;
        list->write_to_value(&session, "");
        renew();
        list->read_from_value(session, "");
        list->write_to_value(&written, "/no/p");
        EXPECT_EQ(written, parsed(c.written)) << c.read;
    }
}

TEST_F(FolderList, LeavesAnEntryAsTheUserHasWrittenIt)
{
    const std::string entries = "[{'path': '.', 'mine': 1}, {'path': './src/'}, {'path': '~/no such folder'}]";
    read(entries, "/no/p");
    value written;
    list->write_to_value(&written, "/no/p");
    EXPECT_EQ(written, parsed(entries));
}

TEST_F(FolderList, JoinsItsOwnPatternsWithThoseOfTheSettings)
{
    for (const char* name :
         { "a/x.c", "a/x.o", "a/x.png", "a/y.c", "a/git/z.c", "a/out/z.c", "b/s/x.h", "b/s/y.c", "b/t/x.h" })
        files.write(name, "");
    patterns->values = parsed("{'file_exclude_patterns': ['*.o'], 'folder_exclude_patterns': ['git'],"
                              " 'binary_file_patterns': ['*.png']}")
                           .as_map();
    const std::string entries =
        "[{'path': 'a', 'file_exclude_patterns': ['y.*'], 'folder_exclude_patterns': ['out']},"
        " {'path': 'b', 'name': 'Library', 'file_include_patterns': ['*.h'], 'folder_include_patterns': ['s']}]";
    read(entries, files.path());
    EXPECT_EQ(rows(), "a .x.c .x.png Library .s ..x.h");
    EXPECT_EQ(list->description(), "a, Library");
    EXPECT_EQ(list->row_for_file(files / "b/s/x.h"), 5);
    EXPECT_EQ(list->row_for_file(files / "a/x.o"), -1);

    std::vector<std::pair<const catalogue::file*, const_substring>> listed;
    list->scan_all_ignore_binary(&listed);
    std::string text;
    for (const auto& [file, folder] : listed)
        text += folder.str() + ':' + file->name.str() + ' ';
    EXPECT_EQ(text, ":x.c Library:x.h ");

    value written;
    list->write_to_value(&written, files.path());
    EXPECT_EQ(written, parsed(entries));

    patterns->values["file_exclude_patterns"] = parsed("['*.png']");
    patterns->notify_change();
    drain_main_queue();
    EXPECT_EQ(rows(), "a .x.c .x.o Library .s ..x.h");
    EXPECT_EQ(changes, 2);
}

TEST_F(FolderList, OnlyWholeFoldersMove)
{
    files.write("a/x", "");
    const struct
    {
        int from, to, parent;
        const char* rows;
        const char* description;
    } cases[] = {
        { 0, 3, -1, "b c a .x", "b, c, a" }, { 3, 0, -1, "c a .x b", "c, a, b" }, { 1, 2, -1, "a .x b c", "a, b, c" },
        { 2, 1, -1, "a .x b c", "a, b, c" }, { 3, 2, 0, "a .x b c", "a, b, c" },  { 0, 4, -1, "a .x b c", "a, b, c" },
    };
    for (const auto& c : cases)
    {
        renew();
        read("[{'path': 'a'}, {'path': 'b'}, {'path': 'c'}]", files.path());
        changes = 0;
        const bool moved = list->get_data_source()->move_row(c.from, c.to, c.parent);
        EXPECT_EQ(rows(), c.rows);
        EXPECT_EQ(list->description(), c.description);
        EXPECT_EQ(moved, rows() != "a .x b c");
        EXPECT_EQ(changes, moved);
    }
}

TEST_F(FolderList, TellsOfItsScansWhileItIsOpen)
{
    const std::string path = files.make_dir("a");
    const std::wstring wide(path.begin(), path.end());
    files.write("a/s/x", "");
    files.write("a/y", "");

    EXPECT_TRUE(list->add_directory(path, false, {}, {}, ""));
    EXPECT_EQ(status(), L"Adding folder " + wide + L"...");
    drain_main_queue();
    EXPECT_FALSE(list->add_directory(path, false, {}, {}, ""));
    EXPECT_EQ(status(), L"Added folder " + wide + L" (2 files)");

    list->refresh();
    drain_main_queue();
    EXPECT_EQ(status(), L"Refreshed folder " + wide + L" (2 files)");

    NotificationManager::instance()->clearStatusMessage();
    list->refresh();
    list.reset();
    drain_main_queue();
    EXPECT_EQ(status(), L"");
}

TEST_F(FolderList, BearsFoldersThatLoopVanishOrAreNone)
{
    files.write("a/s/x", "");
    files.write("file", "");
    std::filesystem::create_directory_symlink("..", files / "a/s/up");
    std::filesystem::create_directory_symlink("self", files / "self");
    read("[{'path': 'a'}, {'path': 'file'}, {'path': 'self'}, {'path': 'later'}]", files.path());
    EXPECT_EQ(rows(), "a .s ..up ..x file self later");

    std::filesystem::remove_all(files / "a");
    EXPECT_TRUE(run_until([&] { return rows() == "a file self later"; })) << rows();

    files.write("later/y", "");
    list->refresh();
    list->remove_directory(files / "self");
    drain_main_queue();
    EXPECT_EQ(rows(), "a file later .y");
}
