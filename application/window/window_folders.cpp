#include "application/window/window_folders.h"

#include "application/window/edit_window.h"
#include "application/window/folder_handler.h"
#include "application/window/side_bar.h"
#include "application/window/window_display.h"
#include "application/window/window_project.h"
#include "px/dialogs.h"
#include "ui/model/history_list.h"
#include "ui/settings/virtual_directory.h"
#include "ui/table/group_table_data_source.h"
#include "ui/table/tree_control.h"
#include "zuradev/core/notification_manager.h"

namespace
{

// The row above the folder list's first.
constexpr int heading_row = -1;

} // namespace

window_folders::window_folders(edit_window& owner) : owner(owner) {}

window_folders::~window_folders()
{
    drop_list();
}

folder_list* window_folders::new_folder_list()
{
    drop_list();
    folders = make_sp<folder_list>(owner.services().file_system, owner.services().preferences);
    folders->on_folders_changed = [this] { owner.project().sync_project(); };
    folders->on_files_changed = [this] { files_changed(); };
    folders->on_dir_gone = [this](const catalogue::dir& dir, int row) { remember_open_dirs(dir, row); };
    folders->on_dir_found = [this](const catalogue::dir& dir, int row) { open_again(dir, row); };
    folder_rows = std::make_unique<group_table_data_source>(folders->get_data_source());
    folder_rows->set_parent_name("FOLDERS");
    folder_click_handler = std::make_unique<folder_handler>(owner, *folders);

    owner.get_side_bar().add_section(folder_rows.get(), folder_click_handler.get());
    tree().expand_row(tree().map_source_row_to_local(source_row(heading_row)), false);
    owner.project().sync_project();
    return folders.get();
}

void window_folders::close_folder_list()
{
    if (!folders)
        return;
    drop_list();
    owner.project().sync_project();
    owner.display().maybe_show_side_bar();
}

// A scan may keep the list alive beyond the window.
void window_folders::drop_list()
{
    if (!folders)
        return;
    owner.get_side_bar().remove_section(folder_rows.get(), folder_click_handler.get());
    folder_click_handler.reset();
    folder_rows.reset();
    folders->on_folders_changed = folders->on_files_changed = nullptr;
    folders->on_dir_found = folders->on_dir_gone = nullptr;
    folders.reset();
    open_when_gone.clear();
}

void window_folders::read_folders(const value& entries, const_substring base)
{
    new_folder_list()->read_from_value(entries, base);
    if (folders->size() == 1)
        expand_last_folder();
}

void window_folders::add_folder(const_substring path, bool expand)
{
    if ((folders ? folders.get() : new_folder_list())->add_directory(path, false, {}, {}, ""))
    {
        owner.services().windows->recent_folders().commit_entry(path.str());
        if (expand)
            expand_last_folder();
    }
    owner.display().maybe_show_side_bar();
}

void window_folders::expand_last_folder()
{
    const int row = source_row(folders->row_for_folder(folders->size() - 1));
    tree().expand_row(tree().map_source_row_to_local(row), g_animate_tree_expansion);
}

void window_folders::prompt_add_folder()
{
    const SP<control> keep = &owner;
    std::vector<std::string> paths;
    px_show_select_folder_dialog(owner.get_px_window(), get_virtual_current_directory(), true, &paths);
    for (const std::string& path : paths)
        owner.open_file_or_folder(path, paths.size() == 1 ? FOLDERS_ONLY | EXPAND_FOLDER : FOLDERS_ONLY);
}

void window_folders::remove_folders(const std::vector<std::string>& paths)
{
    if (!folders)
        return;
    for (const std::string& path : paths)
        folders->remove_directory(path);
    if (empty())
        close_folder_list();
}

void window_folders::refresh_folders()
{
    if (folders)
        folders->refresh();
}

void window_folders::reveal_in_side_bar(const_substring path)
{
    if (!folders)
        return;
    const int row = folders->row_for_file(path);
    if (row < 0)
        return NotificationManager::instance()->statusMessage("File not found in open folders");

    owner.display().show(&window_settings::side_bar_visible, true);
    tree().expand_parents_for_source_row(source_row(row), false);
    // The tree scrolls only as far as it has been laid out.
    owner.update_layout();
    const int visible_row = tree().map_source_row_to_local(source_row(row));
    tree().select_row(visible_row, select_flag_no_notify);
    tree().scroll_to_show_row(visible_row);
}

void window_folders::follow_sheet(const sheet* shown)
{
    if (!folders)
        return;
    const int row = shown ? folders->row_for_file(shown->get_file_path()) : -1;
    const int visible_row = row < 0 ? -1 : tree().map_source_row_to_local(source_row(row));
    // Among the open files the sheet has a row of its own, which stays selected.
    const bool exclusive = !owner.display().current_settings().show_open_files && !tree().is_selected(visible_row);
    tree().select_row(visible_row,
                      select_flag_keep_primary | select_flag_no_notify | (exclusive ? select_flag_clear : 0u));
}

// The sheet's file may have got its row only now. What is selected among the folders stays.
void window_folders::files_changed()
{
    const auto& selected = tree().get_selection().spans();
    if (selected.empty() || selected.back().end <= tree().map_source_row_to_local(source_row(heading_row)))
        follow_sheet(owner.get_selected_sheet(true));
}

// What lies below a closed one is not looked at.
void window_folders::remember_open_dirs(const catalogue::dir& dir, int folder_list_row)
{
    const int visible_row = tree().map_source_row_to_local(source_row(folder_list_row));
    if (visible_row < 0 || !tree().is_expanded(visible_row))
        return;
    open_when_gone.insert(dir.path.str());
    for (int row = folder_list_row + 1; const auto& subdir : dir.subdirs)
    {
        remember_open_dirs(*subdir, row);
        row += int(subdir->rows_below()) + 1;
    }
}

void window_folders::open_again(const catalogue::dir& dir, int folder_list_row)
{
    if (open_when_gone.erase(dir.path.str()) > 0)
        tree().expand_row(tree().map_source_row_to_local(source_row(folder_list_row)), false);
}

int window_folders::map_side_bar_row_to_folder_list_row(int row) const
{
    if (!folders || row < 0 || row >= tree().get_num_rows())
        return -1;
    return std::max(tree().translate_row(row) - source_row(0), -1);
}

tree_control& window_folders::tree() const
{
    return owner.get_side_bar().tree();
}

int window_folders::source_row(int folder_list_row) const
{
    return owner.get_side_bar().rows().calc_source_row_offset(folder_rows.get()) + folder_list_row - heading_row;
}
