#pragma once

#include "px/color.h"
#include "ui/control/control.h"
#include "zuradev/ui/control/change_marker.h"

class TextBufferView;

// Shows a text at two points a line, with a box over what its text control shows. A click outside the box scrolls
// there, and the box can be dragged. The owner gives `view` its settings, sets the text control's `minimap`, and
// calls calculate_translation once.
class zuradev_minimap_control : public control
{
public:
    explicit zuradev_minimap_control(SP<TextBufferView> text_view);
    ~zuradev_minimap_control() override;

    static const meta_class* class_get_class();
    const meta_class* get_class() const override { return class_get_class(); }

    // Follows the text view's font, width and scroll position. A miniature that is higher than the control slides,
    // so that both come to their ends together.
    void calculate_translation();
    void mark_changes_dirty() { changes.mark_changes_dirty(); }

    // Where the box is, in the control's coordinates.
    rect viewport_box() const;
    // The height of the whole miniature.
    double content_height() const;

    void set_viewport_color(color fill);
    color get_viewport_color() const { return viewport_color; }

    // As wide as the miniature of the text area that is then left of its parent, up to a limit.
    control_size calculate_size() override;
    void on_layout() override;
    void before_paint() override;
    void draw(px_render_context* context, rect area) override;
    bool handle_event(const px_event_t* event) override;

    const SP<TextBufferView> text_view;
    const SP<TextBufferView> view; // its own, which shares the other's selection and folds

private:
    void match_text_view();
    point wanted_translation() const;
    bool has_viewport_box() const;
    bool is_active() const;
    void draw_viewport_box(px_render_context* context) const;
    Fingerprint take_fingerprint();

    color viewport_color = { 68, 68, 68, 96 };
    change_marker changes;
};
