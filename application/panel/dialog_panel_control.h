#pragma once

#include "ui/control/control.h"
#include "ui/settings/value.h"

class sheet;

// The base of the panels that a window shows, one at a time, below its groups. Its one child fills it and gives it its
// size, and Tab walks through its fields.
class dialog_panel_control : public control
{
public:
    // The window, which a panel asks to hide it.
    class handler
    {
    public:
        virtual ~handler() = default;
        virtual void hide_panel() = 0;
    };

    static const meta_class* class_get_class();
    const meta_class* get_class() const override { return class_get_class(); }

    // Called once the panel is in the window. The sheet on display may be null; the arguments are the command's.
    virtual void show(sheet* shown, const value& args) = 0;

    // Whether show_again would do anything.
    virtual bool will_handle_show_again(const value& /*args*/) { return false; }
    // Called in place of show while the panel is shown and has the focus. False when it does nothing.
    virtual bool show_again(const value& /*args*/) { return false; }

    // Called only while the panel is shown.
    virtual void sheet_changed(sheet* shown) = 0;

    // Called before hide when the user backs out.
    virtual void cancel() {}
    virtual void hide() = 0;
    // Called in place of hide when another panel takes this one's place. That is shown next.
    virtual void give_way(const dialog_panel_control* /*next*/) { hide(); }

    // These write and read the height. If the first answers false, the session leaves the panel out.
    virtual bool write_session(value_map* session);
    virtual void read_session(const value_map& session);

    control_size calculate_size() override;
    void on_layout() override;
    void on_child_size_dirty(control* child) override;
    bool pre_handle_event(const px_event_t* event) override;

    // As high as the user has dragged it, or else its natural height; and never too low for its controls.
    double wanted_height();
    // The height of a panel that nobody has dragged. It follows the theme and the font.
    virtual double natural_height() { return calculate_size().preferred.y; }

    // Borrowed; null while the panel belongs to no window.
    class handler* handler = nullptr;

    // As the user last dragged it; 0 for its natural height.
    double height = 0;
};
