#pragma once

#include "application/pane/grid_layout_control.h"
#include "application/pane/pane_container_control.h"
#include "application/sheet/sheet_list.h"
#include "px/timer.h"

// The middle of a window: its sheets, and a pane for each of their groups.
class group_area
{
public:
    // Begins with one group, without sheets. Both pointers are borrowed.
    group_area(pane_container_control::host* host, class sheet_list::handler* handler);

    grid_layout_control* get_control() const { return layout_control.get(); }
    sheet_list& sheets() { return sheets_; }

    // The pane of the focused group.
    pane_container_control* current_pane() const;

    // With fewer cells than before, the last groups go, and their tabs join the last one that remains.
    const grid_layout& get_layout() const { return layout; }
    void set_layout(const grid_layout& next);

    void show_tabs(bool show);

    // The tab strips show all changes between these two calls at once, and without animation.
    void begin_update();
    void end_update();

    // The tab strips show all changes from now to the end of this turn of the main loop at once.
    void open_batch();

    // Takes a tab to an index from 0 to the group's number of tabs.
    void move_sheet(sheet* moved, int group, int index);

private:
    sheet* sheet_to_keep_selected() const;

    pane_container_control::host* const host;
    grid_layout layout;
    const SP<grid_layout_control> layout_control;
    sheet_list sheets_;
    bool tabs_shown = true;
    px_timer batch; // runs while one is open, and closes it
};
