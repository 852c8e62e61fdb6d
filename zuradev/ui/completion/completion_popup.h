#pragma once

#include "ui/window/window.h"

class table_control;
class zuradev_text_control;

// Where a popup stands on the screen. It goes above the line when there is no room below, and stays there for as long
// as it fits, so that it does not jump to and fro as its list changes.
class popup_placement
{
public:
    // The caret is the top left corner of its line.
    point window_position_for_size(point size, point caret, double line_height,
                                   const std::vector<px_screen_t>& screens);

private:
    bool placed_above = false;
};

// The window that shows a list of completions beside the last caret. It never takes the focus.
class completion_popup : window_handler
{
public:
    // Scrolls the caret into view. The control is borrowed.
    completion_popup(zuradev_text_control* text_control, table_control* table);
    completion_popup(const completion_popup&) = delete;
    ~completion_popup() override;

    // Null when no window could be made, or the desktop has closed it.
    window* get_window() const { return popup; }

    // The next update also resizes it.
    void mark_size_dirty() { size_dirty = true; }

    // Moves the popup along with the text, also while that is painted. False when it would no longer touch the text.
    [[nodiscard]] bool update_position();

private:
    bool can_close(window*) override { return true; }
    void on_close(window*) override { popup = nullptr; }

    point preferred_size() const;
    rect frame_for_size(point size);

    zuradev_text_control* const text_control;
    const SP<control> root;
    window* popup = nullptr;
    point caret_point; // in view units, where the caret was when the popup opened
    popup_placement placement;
    bool size_dirty = false;
};
