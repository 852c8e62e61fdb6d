// Windows on the desktop, whose whole content their handler paints. Main thread only.
//
// Sizes and positions are in points and mean the content area, without the frame and the menu bar. Window coordinates
// start at its top left corner; there and on the screen y grows downwards.
#pragma once

#include "px/cursor.h"
#include "px/geometry.h"

#include <cstdint>
#include <memory>
#include <string>
#include <vector>

class px_input_client;
class px_render_context;
class px_shared_data;
struct px_event_t;
struct px_window_t;

// What a window tells its owner and asks of it.
class px_window_event_handler
{
public:
    virtual ~px_window_event_handler() = default;

    // Answers whether the event was used.
    virtual bool handle_event(px_event_t* event) = 0;

    // Called after every event and every item of the main queue.
    virtual void pre_paint() = 0;
    // Called before the main loop sleeps.
    virtual void pre_sleep() = 0;
    // Only the rectangles will be shown; the area encloses them. A frame has one call for each of its distant areas.
    virtual void paint(px_render_context* context, rect area, const rect* rects, int count) = 0;

    // Asked when the user wants to close the window.
    virtual bool can_close() = 0;
    // Asked where no tracking rectangle lies under the pointer.
    virtual px_cursor_t calculate_cursor(point position) = 0;
    // The focused text, or null.
    virtual px_input_client* get_input_client() = 0;

    // Text that is dragged over the window. The first two choose one of the actions on offer, or none.
    virtual unsigned drag_enter(point position, px_shared_data* data, unsigned actions) = 0;
    virtual unsigned drag_motion(point position, px_shared_data* data, unsigned actions) = 0;
    virtual void drag_exit(px_shared_data* data) = 0;
    virtual bool drag_accept(point position, px_shared_data* data, unsigned actions) = 0;
};

constexpr uint32_t px_window_secondary = 0x1; // is not offered full screen
constexpr uint32_t px_window_fixed_size = 0x2;
constexpr uint32_t px_window_modal = 0x4; // a dialog, for px_run_modal_window
constexpr uint32_t px_window_popup = 0x8; // floats above its parent and never takes the focus
constexpr uint32_t px_window_borderless = 0x10;
constexpr uint32_t px_window_transparent = 0x100;       // a pop-up lets the pointer through too
constexpr uint32_t px_window_no_mouse_motion = 0x10000; // no motion events unless a button is held
constexpr uint32_t px_window_opengl = 0x20000;          // where there is OpenGL

// A hidden window in the middle of the main screen. It owns the handler, and deletes it when it closes. A dialog or a
// pop-up without a parent belongs to the current window. Without a display: null, and the caller keeps the handler.
px_window_t* px_create_window(px_window_event_handler* handler, px_window_t* parent, double width, double height,
                              const char* title, uint32_t flags);
// Closes without asking: the handler gets the close event, and the window must not be used afterwards. A handler that
// is being called is deleted as soon as that call has returned.
void px_destroy_window(px_window_t* window);
// While this is locked the handler is not deleted, even though the window may close.
std::weak_ptr<px_window_t> px_window_lifetime(px_window_t* window);
// Null for a null window.
px_window_event_handler* px_get_window_event_handler(px_window_t* window);

// These give the window the focus, except during a "--background" request: px_bring_to_front then does nothing.
void px_show_window(px_window_t* window);
void px_bring_to_front(px_window_t* window);
void px_show_window_without_focus(px_window_t* window);
void px_hide_window(px_window_t* window);
bool px_is_window_on_current_desktop_space(px_window_t* window);

// Shows the window and returns once it has closed, with the code of px_stop_modal_window or else -1. Meanwhile the main
// queue runs, and the other windows take no input.
int px_run_modal_window(px_window_t* window);
// Closes the window on the next turn of the main loop.
void px_stop_modal_window(px_window_t* window, int code);

// Asks for a repaint of the rectangle between two corners.
void px_mark_rect_dirty(px_window_t* window, int x1, int y1, int x2, int y2);
// Makes every repaint a whole one, for programs that record the screen.
extern bool g_record_screen;

// Titles. An empty one shows the application's name; a null window is ignored.

constexpr uint32_t px_title_edited = 0x1;
constexpr uint32_t px_title_full_path = 0x4; // the path, if there is one, in place of the title

void px_set_window_title(px_window_t* window, const char* title);
// The title of a window that shows a document. The suffix may be null.
void px_set_window_title(px_window_t* window, const char* title, const char* path, uint32_t flags, const char* suffix);
// Title bars on this desktop have no place for a document's icon.
inline void px_show_proxy_icon(px_window_t*) {}
inline void px_hide_proxy_icon(px_window_t*) {}

// Focus and mouse. The focus functions accept a null window.

bool px_has_input_focus(px_window_t* window);
// Does nothing while another window is modal.
void px_acquire_input_focus(px_window_t* window);

// Between these two calls every window also gets drags and releases from outside its content area.
void px_capture_mouse(px_window_t* window);
void px_release_mouse();

// Call this when a click has taken away what it had hit, such as a list. If it turns out to be the first of a double or
// triple click, the others are dropped, in whichever window they fall.
void px_drop_further_clicks();

// Placement. What is set can be read back at once; the window manager may correct it a moment later.

struct px_screen_t
{
    rect frame;
    double scale_factor = 1;
};

std::vector<px_screen_t> px_screen_geometry();

point px_window_position(px_window_t* window);
point px_window_size(px_window_t* window);
// All that the window covers of the screen, with its title and the menu bar. Empty while it is hidden or minimised.
rect px_window_outer_frame(px_window_t* window);
// The last size outside full screen and while not maximised.
point px_window_normal_size(px_window_t* window);
// The third argument has no meaning on this desktop.
void px_set_window_position(px_window_t* window, point position, bool);
void px_set_window_size(px_window_t* window, double width, double height);
void px_set_widow_frame(px_window_t* window, rect frame);

bool px_get_full_screen(px_window_t* window);
// Asks for it on the next turn of the main loop. An event tells when it has happened.
void px_set_full_screen(px_window_t* window, bool full_screen);
// Offers full screen to secondary windows too.
extern bool g_use_simple_full_screen;

// "x y width height maximised" of the window's normal frame, for a session.
std::string px_serialise_window_position(px_window_t* window);
// A frame outside all screens is moved onto one. A text of another form is ignored.
void px_deserialise_window_position(px_window_t* window, const char* text);
