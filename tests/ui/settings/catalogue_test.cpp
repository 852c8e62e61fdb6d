#include "tests/ui/settings/catalogue_fixture.h"

namespace
{

using Catalogue = catalogue_fixture;

TEST_F(Catalogue, NumbersRowsBothWays)
{
    folder.make_dir("A/B");
    scan({ "b.x", "A/a.x", "c/d/e.x", "c/f.x", "g/h.x", "i/j.x", "Z.x" });
    EXPECT_EQ(rows(), (texts{ "A/", "A/B/", "A/a.x", "c/", "c/d/", "c/d/e.x", "c/f.x", "g/", "g/h.x", "i/", "i/j.x",
                              "b.x", "Z.x" }));
    EXPECT_EQ(cat->get_total_num_dirs(), 7);
    EXPECT_EQ(cat->get_total_num_files(), 7);

    catalogue::file* f;
    catalogue::dir* d;
    for (int row = -1; row <= 14; ++row)
    {
        EXPECT_EQ(cat->lookup_by_index(row, &f, &d), row >= 1 && row <= 13) << row;
        EXPECT_EQ(f ? cat->index_from_file(f) : cat->index_from_dir(d), row <= 13 ? row : -1);
    }
}

TEST_F(Catalogue, WritesPaths)
{
    create({ "p/top.txt", "p/A/b/c.txt" });
    start_scan(folder / "p");
    drain_main_queue();

    string_buffer out("left over");
    for (const std::string relative : { "top.txt", "A/b/c.txt" })
    {
        const std::string full = folder / ("p/" + relative);
        const catalogue::file* f = cat->find_file(full);
        ASSERT_TRUE(f) << relative;
        EXPECT_EQ(f->full_path(&out), full);
        EXPECT_EQ(f->relative_path(&out), relative);
        EXPECT_EQ(f->relative_path_with_root(&out), "p/" + relative);
        EXPECT_EQ(f->relative_path_with_prefix("shown", &out), "shown/" + relative);
        cat->full_path(relative, &out);
        EXPECT_EQ(out.view(), full);
    }
    for (const char* outside : { "..", "../x", "A/../../x" })
    {
        cat->full_path(outside, &out);
        EXPECT_EQ(out.view(), "") << outside;
    }
    cat->full_path("A/..b", &out);
    EXPECT_EQ(out.view(), folder / "p/A/..b");
}

TEST_F(Catalogue, KeepsNamesApartThatDifferInCase)
{
    scan({ "docs/a", "Docs/b", "src/readme", "src/README" });
    EXPECT_EQ(rows(), (texts{ "Docs/", "Docs/b", "docs/", "docs/a", "src/", "src/README", "src/readme" }));

    EXPECT_EQ(cat->find_dir(folder / "docs")->name(), "docs");
    EXPECT_EQ(cat->find_dir(folder / "Docs")->name(), "Docs");
    EXPECT_EQ(cat->find_dir(folder / "SRC")->name(), "src");
    EXPECT_EQ(cat->find_file(folder / "SRC/readme")->name, "readme");
    EXPECT_FALSE(cat->find_file(folder / "src/Readme"));
    EXPECT_FALSE(cat->find_file(folder / "none/readme"));
    EXPECT_FALSE(cat->find_dir(folder / "none"));

    remove("Docs");
    EXPECT_EQ(rescan_root(), texts{ "-Docs/ -Docs/b" });
    EXPECT_TRUE(cat->find_file(folder / "docs/a"));
}

TEST_F(Catalogue, ScansFilesBeforeSubfolders)
{
    scan({ "b.x", "A/B/c.X", "A/a.x", "A/other.y", "dir.x/d" });
    std::vector<const catalogue::file*> found;
    cat->scan("*.x", &found);
    cat->scan("OTHER.?", &found);
    EXPECT_EQ(relative_paths(found), (texts{ "b.x", "A/a.x", "A/B/c.X", "A/other.y" }));
}

TEST_F(Catalogue, AppliesNewFilters)
{
    scan({ "a.o", "b.png", "c.txt", "build/d.txt" });
    const include_exclude_filter files{ {}, { parse_pattern("*.o") } };
    const include_exclude_filter folders{ {}, { parse_pattern("build") } };
    const std::vector binary{ parse_pattern("*.png") };

    cat->set_filter(files, folders, binary);
    drain_main_queue();
    EXPECT_EQ(batches, texts{ "-build/ -build/d.txt -a.o ~b.png" });
    std::vector<const catalogue::file*> found;
    cat->scan_ignore_binary(&found);
    EXPECT_EQ(relative_paths(found), texts{ "c.txt" });

    cat->set_filter(files, folders, binary);
    EXPECT_FALSE(cat->is_scanning());

    cat->set_filter({}, {}, {});
    await_rows({ "build/", "build/d.txt", "a.o", "b.png", "c.txt" });
}

TEST_F(Catalogue, AppliesAFilterThatComesDuringTheFirstScan)
{
    create({ "A/B/a.o", "A/B/b" });
    start_scan(folder.path());
    cat->set_filter({ {}, { parse_pattern("*.o") } }, {}, {});
    drain_main_queue();
    EXPECT_EQ(rows(), (texts{ "A/", "A/B/", "A/B/b" }));
}

} // namespace
