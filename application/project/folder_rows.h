// The rows that a folder_list gives to the side bar.
#pragma once

#include "ui/table/catalogue_data_source.h"
#include "ui/table/concat_table_data_source.h"

class folder_list;

// One folder, whose top row may show a name of the user's in place of its own.
class folder_catalogue_data_source final : public catalogue_data_source
{
public:
    // The owner, which is borrowed, hears what happens on the disk.
    folder_catalogue_data_source(const SP<catalogue>& cat, const std::string& display_name, const folder_list& owner);

    // What the top row says.
    const std::string& title() const { return title_; }

    SP<control> create_control(int row) override;
    void end_changes() override;
    void on_dir_created(const catalogue::dir* d) override;
    void on_dir_deleted(const catalogue::dir* d) override;

private:
    // The row among those of all folders.
    int row_of(const catalogue::dir* d) const;

    const std::string title_;
    const folder_list& owner;
};

// All folders, one after the other. They are reordered by dragging one top row onto another.
class folder_list_data_source final : public concat_table_data_source
{
public:
    explicit folder_list_data_source(folder_list* owner) : owner(owner) {}

    bool can_move_row(int row) override { return folder_with_top_row(row) >= 0; }
    bool move_row(int from, int to, int parent) override;

private:
    // The folder whose top row this is; -1 for any other row.
    int folder_with_top_row(int row);

    folder_list* const owner;
};
