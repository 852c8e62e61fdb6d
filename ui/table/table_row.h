#pragma once

#include "ui/theme/themed_control.h"

class table_control;

// One line of a list: the themed background around the control that the source made for the row.
class table_row : public themed_control
{
public:
    // The class name is borrowed, and may be null.
    table_row(SP<control> content, const char* theme_class);

    static const meta_class* class_get_class();
    const meta_class* get_class() const override { return class_get_class(); }

    // Null once the list has dropped the row.
    table_control* get_table() const;
    control* get_content() const { return content.get(); }
    // The content's preferred size, or its present one where it prefers none.
    point content_size() const;

    void set_selected(bool selected, bool animate) { set_state(this, state_selected, selected, animate); }
    bool is_selected() const { return state_flags() & state_selected; }

    // While the row moves vertically, what lies above this line of the list is not drawn.
    void set_clip_top(double y) { clip_top = y; }
    // The row stands for none of the source's any more, and leaves the list at this time.
    void leave_at(double time);
    bool is_leaving() const { return leaving; }

    // The preferred size that the list has taken note of.
    point noted_size;

    control_size calculate_size() override;
    void on_child_size_dirty(control* child) override;
    void on_layout() override;
    void draw(px_render_context* context, rect area) override;
    bool handle_event(const px_event_t* event) override;

protected:
    rect padding() const;

private:
    const SP<control> content;
    double clip_top = 0; // 0 for none
    bool leaving = false;
};
