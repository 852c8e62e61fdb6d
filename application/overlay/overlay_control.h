#pragma once

#include "ui/theme/themed_container_control.h"

class filter_window;

// The base of what floats over a group: a frame around a filter_window. It is showing while it has a parent, and hides
// when it loses the focus. Its destructor calls neither the window nor the sheets, which may have gone.
class overlay_control : public themed_container_control
{
public:
    overlay_control();
    ~overlay_control() override;

    static const meta_class* class_get_class();
    const meta_class* get_class() const override { return class_get_class(); }

    // The pane calls this once the overlay is its child, and also when the overlay was showing already.
    virtual void show(const value& args) = 0;

    // The pane calls this to place the overlay at the top of the group, in the middle. If the group is too low for a
    // useful list, the overlay reaches beyond it, within the room.
    void place_over(rect group, rect room);

    bool is_showing() const { return parent() != nullptr; }
    void hide();

    // Null while it is hidden, unless it is about to be shown.
    filter_window* get_filter_window() const { return content.get(); }

    bool covers_siblings() override { return true; }
    void input_focus_lost() override;

protected:
    static constexpr double usual_width = 600;

    // Ends and drops the previous filter window, as hiding the overlay does.
    void set_filter_window(SP<filter_window> replacement);

    // Puts the argument "text" into the field, and gives that the focus.
    void begin_typing(const value& args);

    virtual double wanted_width() { return usual_width; }
    virtual void on_hidden() {}

private:
    SP<filter_window> content;
};
