#include "tests/ui/settings/catalogue_fixture.h"
#include "ui/settings/file_watcher.h"

namespace
{

using FileWatcher = catalogue_fixture;

TEST_F(FileWatcher, CallsOnceForMatchingChangesOfAnyKind)
{
    scan({ "P/sub/keep" });
    int calls = 0;
    const file_watcher watcher(cat.get(), "*.commands", [&] { ++calls; });
    const auto calls_after = [&](const std::function<void()>& change) {
        change();
        refresh();
        return std::exchange(calls, 0);
    };

    EXPECT_EQ(calls_after([&] { create({ "other", "folder.commands/other" }); }), 0);
    EXPECT_EQ(calls_after([&] { create({ "P/sub/a.commands", "P/sub/b.COMMANDS", "P/sub/z" }); }), 1);
    EXPECT_EQ(calls_after([&] { folder.write("P/sub/a.commands", "[]"); }), 1);
    EXPECT_EQ(calls_after([&] { remove("P"); }), 1);
}

TEST_F(FileWatcher, DropsTheCallOfAWatcherThatIsGone)
{
    struct destroyer : file_change_listener
    {
        void end_changes() override { watcher.reset(); }
        std::unique_ptr<file_watcher> watcher;
    } next_listener;
    scan({});
    next_listener.watcher = std::make_unique<file_watcher>(cat.get(), "*", [] { FAIL(); });
    cat->add_change_listener(&next_listener);

    create({ "a" });
    EXPECT_EQ(refresh(), texts{ "+a" });
    cat->remove_change_listener(&next_listener);
}

} // namespace
