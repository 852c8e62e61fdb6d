#pragma once

#include "px/gtk/drag_data.h"
#include "px/gtk/native_window.h"

// Tells a window's handler of the text that is dragged over its view, and of the files that are dropped there.
class drop_target
{
public:
    explicit drop_target(px_window_t* window);
    ~drop_target();

private:
    void on_motion(GdkDragContext* context, point position, unsigned time);
    void on_drop(GdkDragContext* context, point position, unsigned time);
    void on_data(const GtkSelectionData* transfer);

    void drop_files(const GtkSelectionData* transfer);
    void drop_text(const GtkSelectionData* transfer);
    void leave();
    // Tells the source what has become of its data.
    void finish_drop(bool taken);

    px_window_t* const window;
    std::unique_ptr<dragged_text> text; // from the handler's drag_enter to its drag_exit or drag_accept

    // A drop whose data are on their way.
    c_ptr<GdkDragContext, g_object_unref> drop;
    point drop_position;
    unsigned drop_time = 0;
};
