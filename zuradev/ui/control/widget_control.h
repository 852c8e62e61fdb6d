#pragma once

#include "zuradev/ui/control/text_control.h"

// The text field of a panel or an overlay: it has a document of its own, and the settings of "Widget".
class zuradev_widget_control : public zuradev_text_control
{
public:
    zuradev_widget_control(text_control_init_data init, bool newlines_allowed);

    bool allow_newlines() override { return newlines_allowed; }

    // Above and below the text, the nearest row is meant.
    int64_t window_to_position(point in_window) const override;

    // A field that may have several lines asks for room for the first few, so that nothing in it goes unseen.
    control_size calculate_size() override;

    // Gives the view a new layer, without the values that the last one had of its own.
    void reset_settings();

    // All of the text, in UTF-8. Setting it is one undo step, and leaves the caret at its end.
    std::string get_text() const;
    void set_text(const_substring text);

private:
    const bool newlines_allowed;
};
