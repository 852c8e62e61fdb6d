#include "tests/support/full_disk.h"
#include "tests/support/log_capture.h"
#include "tests/support/main_loop.h"
#include "tests/support/package_fixture.h"
#include "ui/settings/forwarding_file_system.h"

#include <gmock/gmock.h>

#include <filesystem>

using testing::AllOf;
using testing::ElementsAre;
using testing::HasSubstr;

namespace
{

constexpr char name[] = "P.settings";
constexpr char default_file[] = "Default/P.settings";
constexpr char user_file[] = "User/P.settings";

// Reads at once, and delivers when the test says so.
class slow_file_system : public forwarding_file_system
{
public:
    slow_file_system() : forwarding_file_system(start_main_loop()) {}

    void read_file(const_substring path, std::unique_ptr<read_file_callback> callback, uint64_t max, int) override
    {
        reads.push_back({ path.str(), "", std::move(callback) });
        EXPECT_TRUE(::read_file(reads.back().path.c_str(), &reads.back().text, max));
    }
    void deliver(size_t index)
    {
        const read r = std::move(reads.at(index));
        const auto* data = reinterpret_cast<const unsigned char*>(r.text.data());
        r.callback->async_file_read(r.path, data, r.text.size());
        r.callback->main_file_read(r.path, data, r.text.size());
    }

private:
    struct read
    {
        std::string path, text;
        std::unique_ptr<read_file_callback> callback;
    };
    std::vector<read> reads;
};

class SettingsLoader : public testing::Test
{
protected:
    void load() { watch(loader->load_settings(name)); }
    void start_async_load()
    {
        struct callback : load_settings_callback
        {
            void settings_loaded(SP<settings> layer) override { test->watch(layer); }
            SettingsLoader* test;
        };
        auto receiver = std::make_unique<callback>();
        receiver->test = this;
        loader->async_load_settings(name, std::move(receiver));
    }
    void watch(SP<settings> layer)
    {
        top = layer;
        top->add_on_change(this, [this] { ++announcements; });
    }
    void use_slow_reads()
    {
        slow_loader = std::make_unique<settings_loader>(&slow, packages.packages());
        loader = slow_loader.get();
    }
    value get(const char* key) const { return top->has(key) ? *top->find(key) : value(); }
    void set_and_flush(const char* key, value v)
    {
        loader->load_mutable_settings(name)->values[key] = v;
        loader->flush_mutable_settings(name);
    }

    int announcements = 0;
    package_fixture packages;
    slow_file_system slow;
    std::unique_ptr<settings_loader> slow_loader;
    settings_loader* loader = packages.loader();
    SP<settings> top;
};

TEST_F(SettingsLoader, StacksThePackagesWithTheUserOnTop)
{
    packages.write(default_file, R"({"a": 1, "b": 1, "c": 1, "d": 1})");
    packages.write("Zed/P.settings", R"({"b": 2, "c": 2, "d": 2})");
    packages.write("Zed/P (Linux).settings", R"({"c": 3, "d": 3})");
    packages.write(user_file, R"({"d": 4})");
    packages.write("User/P (Linux).settings", R"({"a": 5})");

    settings_loader second(packages.file_system(), packages.packages());
    for (const bool in_background : { false, true })
    {
        top.reset();
        in_background ? start_async_load() : load();
        drain_main_queue();
        ASSERT_TRUE(top);
        EXPECT_EQ((value_array{ get("a"), get("b"), get("c"), get("d") }), (value_array{ 1, 2, 3, 4 }));
        EXPECT_EQ(top->values, (value_map{ { "d", 4 } }));
        EXPECT_EQ(loader->load_settings(name), top);
        loader = &second;
    }
}

TEST_F(SettingsLoader, CallsBackAtOnceWithNothingToRead)
{
    start_async_load();
    ASSERT_TRUE(top);
    const SP<settings> first = std::exchange(top, {});
    start_async_load();
    EXPECT_EQ(top, first);
}

TEST_F(SettingsLoader, WaitsForNoLoadInTheBackground)
{
    packages.write(default_file, R"({"a": 1})");
    start_async_load();
    load();
    EXPECT_EQ(get("a"), 1);
    top.reset();
    drain_main_queue();
    EXPECT_TRUE(top);
}

TEST_F(SettingsLoader, FollowsTheDiskThroughTheWatch)
{
    packages.write(default_file, R"({"a": 1})");
    load();
    const log_capture log;
    const auto becomes = [&](value expected) {
        const bool reached = run_until([&] { return get("a") == expected; });
        // A listing or a read that is still under way would meet the next change half made.
        drain_main_queue();
        return reached && std::exchange(announcements, 0) > 0;
    };

    std::filesystem::rename(packages.folder.write("Default/edited", R"({"a": 22})"), packages.folder / default_file);
    EXPECT_TRUE(becomes(22));
    EXPECT_THAT(log.text(), HasSubstr("reloading " + packages.folder / default_file));
    packages.folder.write(user_file, R"({"a": 3})");
    EXPECT_TRUE(becomes(3));
    std::filesystem::remove(packages.folder / user_file);
    EXPECT_TRUE(becomes(22));
    std::filesystem::remove_all(packages.folder / "Default");
    EXPECT_TRUE(becomes(value()));
    packages.folder.write(default_file, R"({"a": 4})");
    EXPECT_TRUE(becomes(4));

    packages.write("Late/P.settings", R"({"a": 5})");
    EXPECT_EQ(get("a"), 4);
    EXPECT_THAT(packages.shown_errors(), ElementsAre());
}

TEST_F(SettingsLoader, ShowsSyntaxErrorsAndKeepsTheOldValues)
{
    packages.write(default_file, R"({"a": 1})");
    packages.write("Broken/P.settings", "{\n\"a\": }");
    packages.write("List/P.settings", "[]");
    load();
    EXPECT_EQ(get("a"), 1);

    packages.write(default_file, R"({"a": 2} x)");
    EXPECT_EQ(get("a"), 1);
    EXPECT_THAT(packages.shown_errors(),
                ElementsAre(AllOf(HasSubstr("Error trying to parse settings: "), HasSubstr("Broken/P.settings:2:6")),
                            HasSubstr("Default/P.settings:1:10")));
}

TEST_F(SettingsLoader, WritesOnlyTheUsersOwnValues)
{
    packages.write(default_file, R"({"a": 1})");
    set_and_flush("b", 2);
    EXPECT_EQ(packages.folder.read(user_file), "{\n\t\"b\": 2\n}\n");

    load();
    top->erase("b");
    set_and_flush("c", 3);
    packages.rescan();
    EXPECT_EQ(packages.folder.read(user_file), "{\n\t\"c\": 3\n}\n");
    EXPECT_EQ(top->values, (value_map{ { "c", 3 } }));
}

TEST_F(SettingsLoader, OverwritesOnlyAFileThatHoldsAMapOrIsBlank)
{
    const struct
    {
        std::string text;
        bool overwritten;
    } cases[] = {
        { "", true },
        { " \n", true },
        { "[1]", false },
        { R"({"mine": 1,})", false },
        { "// only a note", false },
        { "{}" + std::string(max_settings_file_size, ' '), false },
    };
    load();
    for (const auto& c : cases)
    {
        // The loader has not even heard of this text.
        packages.folder.write(user_file, c.text);
        const log_capture log;
        set_and_flush("a", 1);
        EXPECT_EQ(packages.folder.read(user_file) != c.text, c.overwritten) << c.text.substr(0, 20);
        EXPECT_EQ(log.text().find("Error trying to parse settings") == std::string::npos, c.overwritten);
    }
}

TEST_F(SettingsLoader, KeepsTheUsersCommentsAndLayout)
{
    packages.write(user_file, "// Mine.\n{\n  \"z\": 1, // not 2\n  \"a\": 1\n}\n");
    set_and_flush("a", 2);
    EXPECT_EQ(packages.folder.read(user_file), "// Mine.\n{\n  \"z\": 1, // not 2\n  \"a\": 2\n}\n");

    packages.write(user_file, R"({ "z": [1, 2], "a": 2 })");
    load();
    set_and_flush("a", 3);
    EXPECT_EQ(packages.folder.read(user_file), R"({ "z": [1, 2], "a": 3 })");
}

TEST_F(SettingsLoader, KeepsEditsThatItHasNotReadYet)
{
    packages.write(user_file, R"({"changed": 1, "removed": 1, "erased": 1, "set": 1})");
    load();
    packages.folder.write(user_file, R"({"changed": 2, "added": 2, "erased": 1, "set": 1})");
    top->erase("erased");
    set_and_flush("set", 3);

    const value_map expected = { { "added", 2 }, { "changed", 2 }, { "set", 3 } };
    EXPECT_EQ(top->values, expected);
    EXPECT_EQ(announcements, 1);
    EXPECT_EQ(settings_loader(packages.file_system(), packages.packages()).load_settings(name)->values, expected);
}

TEST_F(SettingsLoader, ChangesOnlyItsOwnEntriesOfAListThatTheUserEditsToo)
{
    packages.write(user_file, R"({"words": ["a", "b", "c"]})");
    load();
    packages.folder.write(user_file, R"({"words": ["by hand", "a", "b"]})");
    set_and_flush("words", value_array{ "b", "c", "new" });
    EXPECT_EQ(get("words"), value(value_array{ "by hand", "b", "new" }));
}

TEST_F(SettingsLoader, KeepsTheUsersFileWhenFlushedDuringTheFirstLoad)
{
    packages.write(user_file, R"({"mine": 1})");
    use_slow_reads();
    start_async_load();
    set_and_flush("a", 2);
    EXPECT_EQ(packages.folder.read(user_file), "{\"mine\": 1,\n\t\"a\": 2\n}");

    slow.deliver(0);
    ASSERT_TRUE(top);
    EXPECT_EQ(get("a"), 2);
}

TEST_F(SettingsLoader, DropsReloadsThatHaveBeenOvertaken)
{
    use_slow_reads();
    load();
    packages.write(user_file, R"({"a": 1})");
    packages.write(user_file, R"({"a": 2})");
    slow.deliver(1);
    slow.deliver(0);
    EXPECT_EQ(get("a"), 2) << "by a later reload";

    packages.write(user_file, R"({"a": 3})");
    packages.remove(user_file);
    slow.deliver(2);
    EXPECT_EQ(get("a"), value()) << "by the deletion";

    packages.write(user_file, R"({"a": 4})");
    set_and_flush("a", 5);
    slow.deliver(3);
    EXPECT_EQ(get("a"), 5) << "by a flush";
}

TEST_F(SettingsLoader, TheReloadAfterAFlushKeepsWhatWasSetSince)
{
    load();
    set_and_flush("b", 1);
    top->values["c"] = 2;
    packages.rescan();
    loader->flush_mutable_settings(name);

    EXPECT_EQ(packages.folder.read(user_file), "{\n\t\"b\": 1,\n\t\"c\": 2\n}\n");
}

TEST_F(SettingsLoader, ACallbackThatThrowsHoldsUpNobody)
{
    packages.write(default_file, R"({"a": 1})");
    const log_capture log;
    start_async_load();
    loader->load_settings(name)->add_on_change(this, [] { throw std::runtime_error("no"); });
    drain_main_queue();

    EXPECT_TRUE(top);
}

TEST_F(SettingsLoader, FollowsALinkedFile)
{
    const temp_dir elsewhere;
    const std::string target = elsewhere.write("mine", R"({"a": 1})");
    std::filesystem::create_symlink(target, packages.folder / user_file);
    packages.rescan();
    load();

    for (const int number : { 22, 333 })
    {
        std::filesystem::rename(elsewhere.write("edited", "{\"a\": " + std::to_string(number) + "}"), target);
        EXPECT_TRUE(run_until([&] { return get("a") == number; }));
    }
}

TEST_F(SettingsLoader, LeavesTheFileWholeOnAFullDisk)
{
    const std::string path = packages.write(user_file, R"({"mine": 1})");
    const log_capture log;
    {
        const full_disk full(4);
        set_and_flush("a", 2);
    }
    EXPECT_EQ(packages.folder.read(user_file), R"({"mine": 1})");
    EXPECT_THAT(log.text(), HasSubstr("Unable to write settings file: " + path));

    packages.rescan();
    loader->flush_mutable_settings(name);
    EXPECT_EQ(packages.folder.read(user_file), "{\"mine\": 1,\n\t\"a\": 2\n}");
}

} // namespace
