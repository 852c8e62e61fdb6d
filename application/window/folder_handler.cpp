#include "application/window/folder_handler.h"

#include "application/pane/group_area.h"
#include "application/window/edit_window.h"
#include "application/window/side_bar.h"
#include "application/window/tab_menus.h"
#include "application/window/window_folders.h"
#include "px/event.h"
#include "ui/table/tree_control.h"
#include "ui/window/menu_file.h"

namespace
{

// A file or a folder, or neither for the heading.
struct entry
{
    entry(const folder_list& folders, int folder_list_row) { folders.lookup_by_index(folder_list_row, &file, &dir); }

    std::string path() const
    {
        string_buffer buffer;
        return (file ? file->full_path(&buffer) : dir->path).str();
    }

    catalogue::file* file = nullptr;
    catalogue::dir* dir = nullptr;
};

entry entry_in_section_row(const folder_list& folders, int row)
{
    return { folders, row - 1 };
}

void preview(SP<edit_window> window, const std::string& path)
{
    // The arrow keys go on walking the tree.
    const sheet_list::keep_focus walking(window->sheets(), window->get_side_bar().tree().has_input_focus());
    window->open_file(path, FileEncoding::Undefined, -1, TRANSIENT);
}

} // namespace

void folder_handler::on_row_selected(int row)
{
    if (const entry selected = entry_in_section_row(folders, row); selected.file)
        preview(&owner, selected.path());
}

// A right click selects too, but without opening the file.
bool folder_handler::select_row_on_click(int, const px_mouse_button_event_t* event)
{
    return event->button != px_button_t::right;
}

bool folder_handler::on_row_clicked(int row, const px_mouse_button_event_t* event)
{
    if (event->button == px_button_t::right && event->action != px_button_action_t::released)
    {
        show_menu(row, *event);
        return true;
    }

    const entry clicked = entry_in_section_row(folders, row);
    if (!clicked.file || event->button != px_button_t::left || event->action == px_button_action_t::released)
        return false;
    if (event->action == px_button_action_t::double_click)
    {
        owner.open_file(clicked.path(), FileEncoding::Undefined, -1, 0);
        return true;
    }
    // What is typed next is for the file.
    owner.groups().get_control()->acquire_input_focus();
    return false;
}

void folder_handler::show_menu(int row, const px_mouse_button_event_t& press) const
{
    const point position = { press.x, press.y };
    tree_control& tree = owner.get_side_bar().tree();
    if (const int pressed = tree.row_at_control_position(tree.to_local(position).y); !tree.is_selected(pressed))
        tree.select_row(pressed, select_flag_clear | select_flag_make_primary | select_flag_no_notify);
    show_popup_menu(owner.get_px_window(), position, menu_for_row(row));
}

value folder_handler::menu_for_row(int row) const
{
    const catalogue::dir* const dir = entry_in_section_row(folders, row).dir;
    const char* const name = dir && !dir->parent ? "Side Bar Mount Point.corvane-menu" : "Side Bar.corvane-menu";
    value items;
    if (!load_value_for_menu(name, owner.services().packages, &items))
        return {};

    value_array dirs, files;
    for (const auto& [first, end] : owner.get_side_bar().tree().get_selection().spans())
        for (int selected = first; selected < end; selected++)
        {
            const entry each(folders, owner.folders().map_side_bar_row_to_folder_list_row(selected));
            if (each.file || each.dir)
                (each.file ? files : dirs).emplace_back(each.path());
        }
    replace_key_in_value("dirs", std::move(dirs), &items);
    replace_key_in_value("files", std::move(files), &items);
    return items;
}
