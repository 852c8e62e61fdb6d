#pragma once

#include "px/window.h"
#include "ui/control/control.h"

class input_automata;
class pointer_automata;

// Whether the log gets each command that input runs, and each key and character.
extern bool g_log_commands;
extern bool g_log_input;

// The owner of a window.
class window_handler
{
public:
    virtual ~window_handler() = default;

    virtual bool can_close(window* closing) = 0;
    // The window is deleted soon afterwards.
    virtual void on_close(window* closing) = 0;
    // Called in place of on_close for a window that another program has destroyed.
    virtual void on_destroyed(window* lost) { on_close(lost); }
};

// A window of the desktop with a tree of controls in it: it paints them, runs their animations, and takes input to
// them, through the key and mouse bindings. The platform window owns it, so it is never deleted, only closed.
class window : public px_window_event_handler
{
public:
    // Hidden at first. The flags are those of px/window.h; parent, root and theme may be null, and the theme is
    // borrowed. Null, after a line in the log, when there is no display.
    static window* create(window* parent, double width, double height, const char* title, uint32_t flags,
                          SP<control> root, const theme* look);
    static window* create(double width, double height, const char* title, uint32_t flags, SP<control> root,
                          const theme* look);

    // All open windows. The one that had the focus last, or the newest, is at the end.
    static std::vector<window*> get_windows();

    // Borrowed; may be null.
    virtual void set_handler(window_handler* handler) = 0;
    // Closes without asking, on the next turn of the main loop.
    virtual void close() = 0;
    // Null once it has closed.
    virtual px_window_t* px_window() const = 0;
    virtual control* get_root_control() const = 0;

    virtual void set_theme(const theme* look) = 0;
    virtual const theme* get_theme() const = 0;

    virtual void mark_dirty() = 0;
    virtual void mark_dirty(rect area) = 0;
    // Has the control's before_paint called once, when everything has been laid out and before it is painted.
    virtual void call_before_paint(control* waiting) = 0;

    // The automata have no bindings until the owner gives each a map.
    virtual input_automata* get_input_automata() = 0;
    virtual const input_automata* get_input_automata() const = 0;
    virtual pointer_automata* get_pointer_automata() = 0;
    // Drops a key sequence that has been begun. Those of its characters that are shown already stay.
    virtual void clear_input_state() = 0;

    // The handler takes the place of one that is dragging already.
    virtual void begin_drag(SP<drag_handler> handler) = 0;
    virtual void end_drag() = 0;
    virtual bool is_dragging() const = 0;

    // For the controls, which enter and remove themselves. The timer runs only while one is entered or a drag lasts.
    virtual void add_animating_control(control* animating) = 0;
    virtual void remove_animating_control(control* animating) = 0;
    virtual bool is_animating() const = 0;
};
