// A window as the backend knows it, and the list of those that are open.
#pragma once

#include "px/detail/c_ptr.h"
#include "px/event.h"
#include "px/window.h"

#include <gtk/gtk.h>

#include <memory>
#include <vector>

class drop_target;
class input_method;
class window_canvas;
class window_cursor;
class window_menu_bar;
class window_placement;
class window_pointer;
struct modal_run;

// Any call of the handler may close the window, so whoever makes one holds a share until it has returned;
// px/gtk/window_signals.h sees to that for GTK's signals and for later steps.
struct px_window_t : std::enable_shared_from_this<px_window_t>
{
    px_window_t(px_window_event_handler* handler, uint32_t flags);
    ~px_window_t();

    bool has(uint32_t flag) const { return (flags & flag) != 0; }

    const uint32_t flags;
    std::unique_ptr<px_window_event_handler> handler;
    bool closed = false;

    GtkWindow* const toplevel;
    GtkBox* const column;  // the toplevel's child: a menu bar goes in at its start, the view is at its end
    GtkWidget* const view; // the content area, with a GdkWindow of its own

    std::unique_ptr<window_placement> placement;
    std::unique_ptr<window_canvas> canvas;
    std::unique_ptr<window_pointer> pointer;
    std::unique_ptr<window_cursor> cursor;
    std::unique_ptr<input_method> input;
    std::unique_ptr<window_menu_bar> menu_bar;
    std::unique_ptr<drop_target> drops;

    std::vector<recti> dirty_rects; // not yet handed to the canvas
    bool focused = false;
    uint64_t focus_serial = 0;  // highest for the window that had the focus last
    modal_run* modal = nullptr; // while px_run_modal_window waits
};

using window_share = std::shared_ptr<px_window_t>;

// All open windows, in the order of their creation.
std::vector<window_share> open_windows();
// Null when the window has closed.
window_share if_open(const std::weak_ptr<px_window_t>& window);
// The window for keys: the one that is about to get the focus from the editor, or else that has it or had it last.
// Null when there is none.
px_window_t* get_current_window();
// Makes the window count as the one that had the focus last.
void make_current_window(px_window_t* window);
// The open window that the native one is or belongs to. Null for those of dialogs and menus.
px_window_t* window_of(GdkWindow* native);
// Null for a null window.
GtkWindow* toplevel_of(px_window_t* window);
// Whether the X server has given the window the focus, also when the event that tells of it has yet to come, and
// whoever may have grabbed the keyboard.
bool has_focus_of_server(GtkWindow* window);

// Gives the event to the handler, calls its pre_paint and brings the cursor up to date. Answers whether it was used.
bool deliver_event(px_window_t* window, px_event_t event);
