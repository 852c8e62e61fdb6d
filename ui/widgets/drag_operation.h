// Dragging something from one control to another, across the editor's windows.
#pragma once

#include "ui/widgets/drag_data.h"
#include "ui/window/window.h"

// Where a drag begins. It hears exactly one of the three endings, unless it abandons the drag or is deleted first.
class drag_source
{
public:
    // Called before the target gets the payload.
    virtual void drag_accepted() = 0;
    virtual void drag_cancelled() = 0;
    // Called for a drop outside the editor's windows. The point is the picture's top left corner on the screen.
    virtual void drag_air_dropped(point, drag_data*) { drag_cancelled(); }

    // False cancels the drag at the next event.
    virtual bool has_dragged_item() const { return true; }

protected:
    ~drag_source() { abandon_drag(); }

    // The drag, if there is one, ends at the next event, and this source hears no more of it.
    void abandon_drag();

private:
    friend class drag_operation;

    drag_operation* operation = nullptr;
};

// A drag takes over the caller's reference to the texture. The size is that on the screen.
struct drag_picture
{
    unsigned texture;
    point size;
};

// Lets a picture follow the pointer, and offers the payload to the controls under it with the drag messages. A target
// shows a preview of its own, and gives the drag up by not taking an update.
class drag_operation final : public drag_handler, private window_handler
{
public:
    // p is the pointer in the window, grab the same in the picture.
    drag_operation(window* source_window, drag_picture picture, drag_source* source, std::unique_ptr<drag_data> payload,
                   point p, point grab);
    ~drag_operation() override;

    drag_result handle_event(const px_event_t* event) override;

    drag_data* get_payload() const { return payload.get(); }
    point get_grab_offset() const { return grab_offset; }
    const drag_source* get_source() const { return source; }

    // The last window to have had the focus among those of this desktop that lie under a point of the screen, or null.
    window* find_window(point screen) const;

private:
    friend class drag_source;

    point to_screen(point p) const;
    void move_to(point screen);
    bool update_target(window* under, point position);
    void leave_target();
    void drop(point screen);
    void cancel();
    drag_source* release_source();
    void show_image(point screen, bool show);

    bool can_close(window*) override { return true; }
    void on_close(window*) override { image_window = nullptr; }

    window* const source_window; // delivers the events, so it lives whenever one comes
    window* image_window;
    bool image_shown = false;
    drag_source* source;
    const std::unique_ptr<drag_data> payload;
    const point grab_offset;
    SP<control> target;
};

// Starts a drag_operation in the window, and places its picture and finds its first target at once.
void begin_drag(window* w, drag_picture picture, drag_source* source, std::unique_ptr<drag_data> payload, point p,
                point grab);
