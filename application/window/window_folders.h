#pragma once

#include "application/project/folder_list.h"

#include <set>

class edit_window;
class folder_handler;
class group_table_data_source;
class sheet;
class tree_control;

// A window's folder list, and the section "FOLDERS" that shows it in the side bar. The window's project hears of every
// change.
class window_folders
{
public:
    explicit window_folders(edit_window& owner);
    ~window_folders();

    // Null while the window has no list. A list may be empty, too.
    folder_list* list() const { return folders.get(); }
    bool empty() const { return !folders || folders->size() == 0; }

    // Replaces the list by an empty one.
    folder_list* new_folder_list();
    void close_folder_list();
    // Replaces the list by the "folders" of a project or a session, and expands a folder that is alone.
    void read_folders(const value& entries, const_substring base);

    // Makes a list when there is none.
    void add_folder(const_substring path, bool expand);
    void prompt_add_folder();
    // The list goes with its last folder.
    void remove_folders(const std::vector<std::string>& paths);
    void refresh_folders();

    // The side bar.

    // Selects the file's row, after showing the side bar and expanding what hides the row.
    void reveal_in_side_bar(const_substring path);
    // Selects the row of the sheet's file, without opening it. When that has none in sight, or for null, no file is
    // selected, unless the tree also shows the open files.
    void follow_sheet(const sheet* shown);
    // The folder list's number of a visible row of the tree; -1 for the heading and for the rows of other sections.
    int map_side_bar_row_to_folder_list_row(int row) const;

private:
    void drop_list();
    void files_changed();
    void remember_open_dirs(const catalogue::dir& dir, int folder_list_row);
    void open_again(const catalogue::dir& dir, int folder_list_row);
    void expand_last_folder();
    tree_control& tree() const;
    // The row's number among all of the side bar, the hidden ones too.
    int source_row(int folder_list_row) const;

    edit_window& owner;

    // All three or none.
    SP<folder_list> folders;
    std::unique_ptr<group_table_data_source> folder_rows;
    std::unique_ptr<folder_handler> folder_click_handler;

    // The paths of those that were open in the side bar when they went, as at each "git stash".
    std::set<std::string> open_when_gone;
};
