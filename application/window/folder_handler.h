#pragma once

#include "ui/settings/value.h"
#include "ui/table/table_control_handler.h"

class edit_window;
class folder_list;

// What the rows of the side bar's folders do: a selected file is previewed, a double click opens it, and a right click
// shows a menu. Its row 0 is the heading. Plugins and menus may close the folders, and so delete it, within any call.
class folder_handler final : public table_control_handler
{
public:
    folder_handler(edit_window& owner, const folder_list& folders) : owner(owner), folders(folders) {}

    bool can_select_row(int row) override { return row > 0; }
    void on_row_selected(int row) override;
    bool select_row_on_click(int row, const px_mouse_button_event_t* event) override;
    bool on_row_clicked(int row, const px_mouse_button_event_t* event) override;

    // The items of a row's menu, with the selected paths among their arguments.
    value menu_for_row(int row) const;

private:
    void show_menu(int row, const px_mouse_button_event_t& press) const;

    edit_window& owner;
    const folder_list& folders;
};
