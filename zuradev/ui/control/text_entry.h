// The two ways in which a panel shows a text field: bare, or in a frame. It scrolls without bars in both.
#pragma once

#include "ui/theme/themed_container_control.h"
#include "ui/widgets/scroll_area_control.h"

class zuradev_text_control;

// The theme's frame around a field, tinted with the background of its text.
class text_line_control : public themed_container_control
{
public:
    // The caller adds the child, which holds the content.
    explicit text_line_control(SP<zuradev_text_control> content);
    ~text_line_control() override;

    static const meta_class* class_get_class();
    const meta_class* get_class() const override { return class_get_class(); }

    // What it needs for a text of one line.
    double height_of_one_line() const;

    // As long as there is no room for a second line, the one stands in the middle. Whatever the size of the field or of
    // its font, the caret is in sight.
    void on_layout() override;
    void on_child_size_dirty(control* child) override;

    // The mouse need not hit the letters: all of the frame is the field, also for what is dropped.
    bool handle_message(ui_message message) override;
    command* find_command(const_substring name) override;

private:
    void calculate_tint();

    const SP<zuradev_text_control> frame_content;
};

SP<scroll_area_control> wrap_with_scroll_area(const SP<zuradev_text_control>& text);
SP<text_line_control> wrap_with_text_entry(const SP<zuradev_text_control>& text);
