#include "zuradev/ui/control/fold_button_list.h"

#include "base/clock.h"
#include "px/event.h"
#include "zuradev/ui/control/fold_button_control.h"
#include "zuradev/ui/control/text_control.h"
#include "zuradev/ui/control/text_geometry.h"
#include "zuradev/ui/text/buffer/text_buffer.h"
#include "zuradev/ui/text/render/fold_candidates.h"
#include "zuradev/ui/text/view/text_buffer_view.h"

namespace
{

constexpr char animation_name[] = "fold_button_animation";

// A button reaches that far into the padding of the line numbers.
constexpr double number_overlap = 4;

point place_of(const control& button, const FoldCandidate& candidate, const TextBufferView& view)
{
    return { view.renderTranslation().x + view.gutterWidth(view.style().lineNumbers) - number_overlap,
             candidate.y + std::floor((view.lineHeight() - button.bounds().height()) / 2) };
}

} // namespace

class fold_button_list::fold_button_animation final : public control_animation
{
public:
    explicit fold_button_animation(fold_button_list& list) : list(list) {}

    const_substring get_name() const override { return animation_name; }
    bool advance_time(double now) override { return list.update_opacity(now); }

private:
    fold_button_list& list;
};

// A button whose line has stayed where it was is kept, and with it the pointer's hover and press.
void fold_button_list::update()
{
    const TextBufferView& view = *owner.view;
    const std::vector<fold_button_control*> before = std::exchange(buttons, {});
    auto old = before.begin();
    for (const FoldCandidate& candidate : candidates())
    {
        const auto old_top_offset = [&] { return (*old)->bounds().y1 - place_of(**old, candidate, view).y; };
        while (old != before.end() && old_top_offset() < 0)
            owner.remove_child(*old++);

        fold_button_control* button = old != before.end() && old_top_offset() == 0 ? *old++ : add_button(candidate);
        button->stand_for(candidate);
        button->set_position(place_of(*button, candidate, view));
        buttons.push_back(button);
    }
    while (old != before.end())
        owner.remove_child(*old++);
    follow_fade();
}

void fold_button_list::pointer_moved(const px_mouse_motion_event_t& motion)
{
    rect gutter = owner.clipped_window_space_bounds();
    gutter.x2 = std::min(gutter.x2, gutter.x1 + calc_gutter_width(owner.view));
    if (!gutter.contains({ motion.x, motion.y }))
        return pointer_left();
    fade.pointer_over_gutter(length({ motion.velocity_x, motion.velocity_y }), time_now_seconds());
    update();
}

void fold_button_list::pointer_left()
{
    fade.pointer_elsewhere(time_now_seconds());
    follow_fade();
}

std::vector<FoldCandidate> fold_button_list::candidates() const
{
    const ViewStyle& style = owner.view->style();
    std::vector<FoldCandidate> found;
    if (style.showGutter && style.foldButtons && !(style.fadeFoldButtons && fade.is_hidden()) &&
        !owner.buffer()->isReading())
        owner.view->extractFoldCandidateLocations(&found);
    return found;
}

// It has its state before the theme meets it, so that it comes without a transition, and its size only after that.
fold_button_control* fold_button_list::add_button(const FoldCandidate& candidate)
{
    const auto button = make_sp<fold_button_control>(owner.view);
    button->stand_for(candidate);
    button->set_position(place_of(*button, candidate, *owner.view));
    owner.add_child(button);
    button->calculate_bounds();
    return button.get();
}

bool fold_button_list::update_opacity(double now)
{
    const bool fades = owner.view->style().fadeFoldButtons;
    const float opacity = fade.advance(now);
    for (fold_button_control* button : buttons)
        button->set_opacity(fades ? opacity : 1);
    return fades && fade.is_changing();
}

void fold_button_list::follow_fade()
{
    if (update_opacity(time_now_seconds()) && !owner.find_animation(animation_name))
        owner.add_animation(std::make_unique<fold_button_animation>(*this));
}
