#include "base/thread.h"
#include "tests/support/log_capture.h"
#include "tests/support/random_input.h"
#include "tests/ui/settings/catalogue_fixture.h"
#include "ui/settings/forwarding_file_system.h"

#include <fstream>

using testing::HasSubstr;
using testing::UnorderedElementsAre;

namespace fs = std::filesystem;

namespace
{

using CatalogueRescan = catalogue_fixture;
using CatalogueWatch = catalogue_fixture;

std::unique_ptr<catalogue_loaded_callback> when_loaded(std::function<void(catalogue*)> function)
{
    struct callback : catalogue_loaded_callback
    {
        void catalogue_loaded(catalogue* loaded) override { function(loaded); }
        std::function<void(catalogue*)> function;
    };
    auto made = std::make_unique<callback>();
    made->function = std::move(function);
    return made;
}

// Counts the listings. It can act before one is delivered, and make them look like those of a file system without
// inodes.
struct listing_spy : forwarding_file_system
{
    struct relay : scan_single_dir_callback
    {
        void async_scan_single_dir(const_substring path, const std::vector<file_info>& entries) override
        {
            std::vector<file_info> changed = entries;
            if (spy->hides_inodes)
                for (file_info& entry : changed)
                    entry.inode = 0;
            wrapped->async_scan_single_dir(path, changed);
        }
        void main_scan_single_dir(const_substring path, const std::vector<file_info>& entries) override
        {
            if (spy->before_delivery)
                spy->before_delivery(path);
            wrapped->main_scan_single_dir(path, entries);
        }
        const listing_spy* spy;
        std::unique_ptr<scan_single_dir_callback> wrapped;
    };

    listing_spy() : forwarding_file_system(start_main_loop()) {}

    void scan_single_dir(const_substring path, std::unique_ptr<scan_single_dir_callback> callback,
                         int priority) override
    {
        ++listings[path.str()];
        auto wrapper = std::make_unique<relay>();
        wrapper->spy = this;
        wrapper->wrapped = std::move(callback);
        forwarding_file_system::scan_single_dir(path, std::move(wrapper), priority);
    }

    bool hides_inodes = false;
    std::function<void(const_substring path)> before_delivery;
    std::map<std::string, int> listings;
};

TEST_F(CatalogueRescan, ReportsFolderByFolderAndThenCallsBack)
{
    create({ "b", "A/a" });
    const auto loaded = [&](catalogue* c) { batches.push_back(c == cat.get() ? "loaded" : "?"); };
    cat = new catalogue(start_main_loop(), folder.path(), {}, {}, {}, default_file_compare, when_loaded(loaded), 0);
    cat->add_change_listener(this);
    drain_main_queue();
    EXPECT_EQ(batches, (texts{ "+A/ +b", "+A/a", "loaded" }));
}

TEST_F(CatalogueRescan, ReportsWhatBecameOfFiles)
{
    const struct
    {
        texts before, after;
        const char* events;
    } cases[] = {
        { { "x" }, { "y" }, "-x +y" },
        { { "y" }, { "x" }, "+x -y" },
        { { "readme" }, { "README" }, "~README" },
        { { "readme" }, { "README", "readme" }, "+README" },
        { { "README", "readme" }, { "readme" }, "-README" },
        { { "README", "Readme" }, { "README", "readme" }, "~readme" },
        { { "x" }, { "x/in" }, "+x/ -x" },
        { { "A/own", "A/B/deep", "z" }, { "z" }, "-A/ -A/own -A/B/deep" },
    };
    scan({});
    for (const auto& c : cases)
    {
        for (const auto& entry : fs::directory_iterator(folder.path()))
            fs::remove_all(entry);
        create(c.before);
        refresh();

        for (const std::string& name : c.before)
            if (!std::ranges::count(c.after, name))
                remove(name.substr(0, name.find('/')));
        for (const std::string& name : c.after)
            if (!std::ranges::count(c.before, name))
                folder.write(name, "");
        EXPECT_EQ(rescan_root().at(0), c.events);
    }
}

TEST_F(CatalogueRescan, NoticesAnotherSizeOrStampOnly)
{
    scan({ "grown", "same", "touched" });
    const auto stamp = fs::last_write_time(folder / "grown");
    fs::last_write_time(folder.write("grown", "more"), stamp);
    fs::last_write_time(folder / "touched", stamp + std::chrono::seconds(5));
    EXPECT_EQ(refresh(), texts{ "~grown ~touched" });
    EXPECT_EQ(refresh(), texts{});
}

TEST_F(CatalogueRescan, ShowsListenersATreeThatHoldsTheEntry)
{
    scan({ "A/a", "b", "d" });
    remove("A");
    rename("b", "c");
    on_event = [&](const std::string& event) {
        cat->check();
        EXPECT_THAT(rows(), testing::Contains(event.substr(1)));
    };
    EXPECT_EQ(rescan_root(), texts{ "-A/ -A/a -b +c" });
}

TEST_F(CatalogueRescan, LetsListenersComeAndGoDuringABatch)
{
    struct counter : file_change_listener
    {
        void on_file_created(const catalogue::file*) override { ++created; }
        int created = 0;
    } late;
    auto early = std::make_unique<counter>();
    scan({});
    cat->add_change_listener(early.get());
    on_event = [&](const std::string& event) {
        if (event != "+a")
            return;
        cat->remove_change_listener(early.get());
        early.reset();
        cat->add_change_listener(&late);
    };

    create({ "a", "b", "Later/c" });
    refresh();
    EXPECT_EQ(late.created, 1);
    cat->remove_change_listener(&late);
}

TEST_F(CatalogueRescan, FinishesABatchBeforeTheNextThoughAListenerRunsTheLoop)
{
    scan({ "A/keep", "B/keep" });
    create({ "A/1", "A/2", "B/1", "B/2" });
    on_event = [](const std::string&) { run_for(std::chrono::milliseconds(30)); };
    EXPECT_THAT(refresh(), UnorderedElementsAre("+A/1 +A/2", "+B/1 +B/2"));
}

TEST_F(CatalogueRescan, GoesOnWhenAListenerThrows)
{
    on_event = [](const std::string&) { throw std::runtime_error("listener"); };
    scan({ "A/a", "b" });
    EXPECT_EQ(rows(), (texts{ "A/", "A/a", "b" }));
    EXPECT_FALSE(cat->is_scanning());
}

TEST_F(CatalogueRescan, JoinsWaitingRequestsThatHaveNoCallback)
{
    listing_spy spy;
    start_scan(folder.path(), &spy);
    const std::string elsewhere = folder / "not in the tree";
    std::vector<int> listed;
    const auto note = [&](catalogue*) { listed.push_back(spy.listings[elsewhere]); };
    for (int i = 0; i < 3; ++i)
        cat->directory_modified(elsewhere, false, nullptr);
    cat->directory_modified(elsewhere, false, when_loaded(note));
    cat->directory_modified(elsewhere, false, when_loaded(note));
    drain_main_queue();
    EXPECT_EQ(listed, (std::vector{ 2, 3 }));
}

TEST_F(CatalogueRescan, OutlivesItsOwnerUntilTheScanHasEnded)
{
    create({ "A/B/c" });
    int files = -1;
    SP<catalogue> dropped = new catalogue(start_main_loop(), folder.path(), {}, {}, {}, default_file_compare,
                                          when_loaded([&](catalogue* c) { files = c->get_total_num_files(); }), 0);
    dropped.reset();
    drain_main_queue();
    EXPECT_EQ(files, 1);
}

TEST_F(CatalogueRescan, EndsCirclesOfLinksForGood)
{
    create({ "A/a" });
    link("A/root", folder.path());
    link("A/self", ".");
    link("loop", "loop");
    const log_capture log;
    scan({});

    const texts expected = { "A/", "A/root/", "A/self/", "A/a", "loop" };
    EXPECT_EQ(rows(), expected);
    EXPECT_THAT(log.text(), HasSubstr("scan: " + folder / "A/self" + " has been seen before, skipping (using inode)" +
                                      " previous path: " + folder / "A" + " inode: "));
    EXPECT_EQ(refresh(), texts{});
    EXPECT_EQ(rows(), expected);
}

TEST_F(CatalogueRescan, EndsCirclesByFingerprintWithoutInodes)
{
    create({ "A/a", "B/b" });
    folder.make_dir("Empty");
    folder.make_dir("Empty too");
    link("A/self", ".");
    listing_spy spy;
    spy.hides_inodes = true;
    const log_capture log;
    start_scan(folder.path(), &spy);
    drain_main_queue();

    create({ "Empty too/now" });
    refresh();
    EXPECT_EQ(rows(), (texts{ "A/", "A/self/", "A/a", "B/", "B/b", "Empty/", "Empty too/", "Empty too/now" }));
    EXPECT_THAT(log.text(), HasSubstr("(using content fingerprint) previous path: " + folder / "A" + " fingerprint: "));
}

TEST_F(CatalogueRescan, FillsAMovedFolderWhenTheNewPlaceIsListedFirst)
{
    scan({ "from/moved/a", "to/b" });
    rename("from/moved", "to/moved");
    cat->directory_modified(folder / "to", false, nullptr);
    cat->directory_modified(folder / "from", false, nullptr);
    drain_main_queue();
    EXPECT_EQ(rows(), (texts{ "from/", "to/", "to/moved/", "to/moved/a", "to/b" }));
}

TEST_F(CatalogueRescan, SurvivesAFolderThatVanishesBeforeItsListing)
{
    scan({});
    create({ "A/B/a", "C/c" });
    on_event = [&](const std::string& event) {
        if (event == "+A/B/")
            remove("A");
    };
    await_rows({ "C/", "C/c" });
}

TEST_F(CatalogueWatch, FollowsEditsRenamesAndDeletions)
{
    scan({ "P/file" });
    folder.write("P/.saving", "new");
    rename("P/.saving", "P/file");
    EXPECT_TRUE(run_until([&] { return !batches.empty(); }));
    EXPECT_EQ(batches, texts{ "~P/file" });

    create({ "P/new/deep/er" });
    await_rows({ "P/", "P/new/", "P/new/deep/", "P/new/deep/er", "P/file" });
    rename("P/new", "Moved");
    await_rows({ "Moved/", "Moved/deep/", "Moved/deep/er", "P/", "P/file" });
    create({ "Moved/deep/est" });
    remove("P");
    await_rows({ "Moved/", "Moved/deep/", "Moved/deep/er", "Moved/deep/est" });
}

TEST_F(CatalogueWatch, FollowsAFolderThatTakesThePlaceOfAnother)
{
    create({ "root/P/sub/old", "staged/sub/new" });
    start_scan(folder / "root/");
    await_rows({ "P/", "P/sub/", "P/sub/old" });

    rename("root/P", "retired");
    rename("staged", "root/P");
    await_rows({ "P/", "P/sub/", "P/sub/new" });
    // The old one is no longer the first place of anything.
    rename("retired", "root/Q");
    create({ "root/P/sub/newer" });
    await_rows({ "P/", "P/sub/", "P/sub/new", "P/sub/newer", "Q/", "Q/sub/", "Q/sub/old" });
}

TEST_F(CatalogueWatch, FollowsLinkedFoldersAndARootThatComesAndGoes)
{
    start_scan(folder / "root");
    drain_main_queue();
    EXPECT_EQ(rows(), texts{});

    create({ "root/a", "outside/b" });
    link("root/L", "../outside");
    await_rows({ "L/", "L/b", "a" });
    create({ "outside/c" });
    await_rows({ "L/", "L/b", "L/c", "a" });
    remove("root");
    await_rows({});
}

TEST_F(CatalogueWatch, HearsOfAChangeWhileTheFirstListingOfAFolderWaits)
{
    create({ "A/early" });
    listing_spy spy;
    spy.before_delivery = [&](const_substring path) {
        if (path != folder / "A" || fs::exists(folder / "A/late"))
            return;
        create({ "A/late" });
        // As if the main thread had been busy ever since.
        fs::last_write_time(folder / "A", fs::file_time_type::clock::now() - std::chrono::hours(1));
    };
    start_scan(folder.path(), &spy);
    await_rows({ "A/", "A/early", "A/late" });
}

TEST_F(CatalogueWatch, TakesThousandsOfChangesAtOnce)
{
    // With two events each, more than the kernel's queue holds.
    constexpr int count = 9000;
    scan({ "A/keep", "B/keep" });
    int events = 0;
    on_event = [&](const std::string&) { ++events; };
    for (int i = 0; i < count; ++i)
        std::ofstream(folder / ((i % 2 ? "A/" : "B/") + std::to_string(i)));
    create({ "last/one" });
    EXPECT_TRUE(run_until([&] { return cat->get_total_num_files() == count + 3; }));
    EXPECT_EQ(events, count + 2);

    remove("A");
    remove("B");
    await_rows({ "last/", "last/one" });
}

// What rows() gives for a catalogue that is in step with the disk.
void list_disk(const fs::path& root, const std::string& below, texts* rows)
{
    texts dirs, files;
    for (const auto& entry : fs::directory_iterator(root / below))
        (entry.is_directory() ? dirs : files).push_back(below + entry.path().filename().string());
    std::ranges::sort(dirs);
    std::ranges::sort(files);
    for (const std::string& dir : dirs)
    {
        rows->push_back(dir + "/");
        list_disk(root, dir + "/", rows);
    }
    rows->insert(rows->end(), files.begin(), files.end());
}

TEST_F(CatalogueWatch, EndsUpWithWhatIsOnTheDiskAfterChangesDuringItsScans)
{
    random_input random;
    const auto random_path = [&] {
        fs::path path = folder.path();
        for (size_t depth = 1 + random.below(3); depth > 0; --depth)
            path /= random.pick(texts{ "a", "b", "c" });
        return path;
    };
    const auto change_disk = [&] {
        std::error_code ignored;
        for (int i = 0; i < 300; ++i)
        {
            switch (random.below(6))
            {
            case 0: fs::remove_all(random_path(), ignored); break;
            case 1: std::ofstream(random_path()) << i; break;
            case 2:
            case 3: fs::create_directories(random_path(), ignored); break;
            default: fs::rename(random_path(), random_path(), ignored);
            }
        }
    };

    scan({});
    do
    {
        std::atomic<bool> done = false;
        thread changer;
        changer.run([&] {
            change_disk();
            done = true;
        });
        while (!done)
            refresh();
        changer.join();

        texts expected;
        list_disk(folder.path(), "", &expected);
        await_rows(expected);
    } while (random.has_time() && !HasFailure());
}

TEST_F(CatalogueRescan, ReadsALinkedFolderAgainWhenItsTargetIsReplaced)
{
    const temp_dir elsewhere;
    elsewhere.write("target/old", "");
    link("L", elsewhere / "target");
    scan({});

    fs::remove_all(elsewhere / "target");
    await_rows({ "L" });
    elsewhere.write("target/new", "");
    await_rows({ "L/", "L/new" });
}

TEST_F(CatalogueRescan, AFolderThatIsFilteredOutGivesItsWatchesBack)
{
    const auto count_watches = [] {
        int count = 0;
        for (const auto& entry : fs::directory_iterator("/proc/self/fdinfo"))
        {
            std::ifstream info(entry.path());
            for (std::string line; std::getline(info, line);)
                count += line.starts_with("inotify wd:");
        }
        return count;
    };
    scan({ "kept/a", "build/x/a", "build/y/a" });
    const int before = count_watches();

    include_exclude_filter without_build;
    without_build.exclude.push_back(parse_pattern("build"));
    cat->set_filter({}, without_build, {});
    await_rows({ "kept/", "kept/a" });
    EXPECT_EQ(count_watches(), before - 3);
}

} // namespace
