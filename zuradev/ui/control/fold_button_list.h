#pragma once

#include "zuradev/ui/control/fold_button_fade.h"

#include <vector>

class fold_button_control;
class zuradev_text_control;
struct FoldCandidate;
struct px_mouse_motion_event_t;

// The fold buttons of a text control, for the lines in and near sight. With the setting "fade_fold_buttons" there are
// none unless the pointer is over the gutter, or has just been.
class fold_button_list
{
public:
    explicit fold_button_list(zuradev_text_control& owner) : owner(owner) {}

    // To be called after anything that changes which lines are shown, or where.
    void update();

    void pointer_moved(const px_mouse_motion_event_t& motion);
    void pointer_left();

private:
    class fold_button_animation;

    std::vector<FoldCandidate> candidates() const;
    fold_button_control* add_button(const FoldCandidate& candidate);
    // Answers whether the opacity is still changing.
    bool update_opacity(double now);
    void follow_fade();

    zuradev_text_control& owner;
    std::vector<fold_button_control*> buttons; // children of the owner, from the top
    fold_button_fade fade;
};
