#pragma once

#include "tests/support/main_loop.h"
#include "tests/support/temp_dir.h"
#include "ui/settings/file_change_listener.h"

#include <gmock/gmock.h>

#include <filesystem>

using texts = std::vector<std::string>;

inline std::string relative_path(const catalogue::file* f)
{
    string_buffer buffer;
    return f->relative_path(&buffer).str();
}

inline texts relative_paths(const std::vector<const catalogue::file*>& files)
{
    texts paths;
    for (const catalogue::file* f : files)
        paths.push_back(relative_path(f));
    return paths;
}

// A catalogue over a temporary folder, and a record of what it reports.
class catalogue_fixture : public testing::Test, protected file_change_listener
{
protected:
    ~catalogue_fixture() override
    {
        if (cat)
            cat->remove_change_listener(this);
        cat.reset();
        drain_main_queue();
    }

    void create(const texts& files)
    {
        for (const std::string& name : files)
            folder.write(name, "");
    }
    void start_scan(const std::string& root, px_file_system* fs = start_main_loop())
    {
        cat = new catalogue(fs, root, {}, {}, {}, default_file_compare, nullptr, 0);
        cat->add_change_listener(this);
    }
    // Makes the files and scans them. The record starts afterwards.
    void scan(const texts& files)
    {
        create(files);
        start_scan(folder.path());
        drain_main_queue();
        batches.clear();
    }
    // The batches since the last call.
    texts refresh()
    {
        cat->refresh(nullptr);
        drain_main_queue();
        return std::exchange(batches, {});
    }
    // The same for the root alone: a refresh may list a deleted folder before its parent, or after it.
    texts rescan_root()
    {
        cat->directory_modified(folder.path(), false, nullptr);
        drain_main_queue();
        return std::exchange(batches, {});
    }
    void rename(std::string_view from, std::string_view to) { std::filesystem::rename(folder / from, folder / to); }
    void remove(std::string_view name) { std::filesystem::remove_all(folder / name); }
    void link(std::string_view name, const std::string& target)
    {
        std::filesystem::create_symlink(target, folder / name);
    }

    // All rows below the root, with "/" after a folder.
    texts rows() const
    {
        texts all;
        catalogue::file* f;
        catalogue::dir* d;
        for (int row = 1; cat->lookup_by_index(row, &f, &d); ++row)
            all.push_back(f ? relative_path(f) : name_of(d));
        return all;
    }
    // Leaves it to the directory watch.
    void await_rows(const texts& expected)
    {
        EXPECT_TRUE(run_until([&] { return !cat->is_scanning() && rows() == expected; }));
        EXPECT_EQ(rows(), expected);
    }

    void end_changes() override
    {
        if (!batch.empty())
            batches.push_back(std::exchange(batch, "").substr(1));
    }
    void on_file_modified(const catalogue::file* f) override { record("~" + relative_path(f)); }
    void on_file_created(const catalogue::file* f) override { record("+" + relative_path(f)); }
    void on_file_deleted(const catalogue::file* f) override { record("-" + relative_path(f)); }
    void on_dir_created(const catalogue::dir* d) override { record("+" + name_of(d)); }
    void on_dir_deleted(const catalogue::dir* d) override
    {
        record("-" + name_of(d));
        file_change_listener::on_dir_deleted(d);
    }

    temp_dir folder;
    SP<catalogue> cat;
    texts batches; // those that changed something, such as "+A/ -b ~c"
    std::function<void(const std::string&)> on_event;

private:
    std::string name_of(const catalogue::dir* d) const
    {
        return d->path.substr(cat->root()->path.size() + 1).str() + "/";
    }
    void record(const std::string& event)
    {
        batch += " " + event;
        if (on_event)
            on_event(event);
    }

    std::string batch;
};
