#pragma once

#include "ui/settings/file_change_listener.h"
#include "ui/table/table_data_source.h"

// The folders and files of a catalogue as a tree whose row 0 is the root. It follows the disk, with animation
// once the first scan has ended.
class catalogue_data_source : public table_data_source, public file_change_listener
{
public:
    explicit catalogue_data_source(SP<catalogue> shown);
    ~catalogue_data_source() override;

    // The name of the file or folder, valid until the catalogue changes.
    const_substring get_row_name(int row);

    int get_num_rows() override;
    SP<control> create_control(int row) override;
    int get_row_indentation_level(int row) override;
    int get_row_num_children(int row) override;
    int get_row_parent(int row) override;
    bool is_expandable(int row) override;
    bool can_move_row(int) override { return false; }

    void begin_changes() override { report_begin_update(); }
    void end_changes() override { report_end_update(); }
    void on_file_modified(const catalogue::file* f) override;
    void on_file_created(const catalogue::file* f) override;
    void on_file_deleted(const catalogue::file* f) override;
    void on_dir_created(const catalogue::dir* d) override;
    void on_dir_deleted(const catalogue::dir* d) override;

protected:
    const SP<catalogue> cat;
};
