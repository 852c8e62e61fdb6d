#pragma once

struct px_event_t;
struct px_mouse_button_event_t;

// The owner of a list or a tree. Rows are those of the source, also in a tree, unless said otherwise. It may change the
// rows from within a call, and delete the source or the list; before it goes itself, it clears the list's handler.
class table_control_handler
{
public:
    virtual ~table_control_handler() = default;

    // The row as the list numbers it.
    virtual bool can_select_row(int /*row*/) { return true; }
    // The row is -1 when none is selected.
    virtual void on_row_selected(int /*row*/) {}

    virtual bool select_row_on_click(int /*row*/, const px_mouse_button_event_t*) { return true; }
    // Called at a press and, unless that has answered true, again at a release over the same row.
    virtual bool on_row_clicked(int /*row*/, const px_mouse_button_event_t*) { return false; }
    // Called with the selected row for any other event of the list.
    virtual bool on_event(int /*row*/, const px_event_t*) { return false; }
};
