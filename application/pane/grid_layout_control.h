#pragma once

#include "application/pane/grid_layout.h"
#include "px/color.h"
#include "ui/control/control.h"

class pane_container_control;

// Places one pane in each cell of a layout, and lets the user drag the lines between them.
class grid_layout_control final : public control
{
public:
    // The layout is borrowed. Whoever changes it calls mark_layout_dirty.
    explicit grid_layout_control(grid_layout* layout) : layout(layout) {}

    static const meta_class* class_get_class();
    const meta_class* get_class() const override { return class_get_class(); }

    // The first pane has the focus from the start, and again when the focused one is removed.
    void add_managed_child(pane_container_control* pane);
    void remove_managed_child(pane_container_control* pane);
    // The panes in the order of their groups.
    const std::vector<pane_container_control*>& get_panes() const { return panes; }

    // The theme sets these.
    void set_border_size(int size);
    int get_border_size() const { return border_size; }
    void set_border_color(color c);
    color get_border_color() const { return border_color; }

    void on_layout() override;
    void draw(px_render_context* context, rect area) override;
    void create_tracking_rects(std::vector<tracking_rect>* rects) override;
    SP<drag_handler> drag_tracking_rect(int id, const px_mouse_button_event_t* press) override;

private:
    size_t num_placed() const { return std::min(panes.size(), layout->cells.size()); }
    rect cell_bounds(size_t index) const;

    grid_layout* const layout;
    std::vector<pane_container_control*> panes;
    int border_size = 0;
    color border_color = { 0, 0, 0, 255 };
};
