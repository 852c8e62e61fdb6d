#include "zuradev/ui/control/selection_drag.h"

#include "ui/widgets/drag_events.h"
#include "ui/window/window.h"
#include "zuradev/ui/control/text_control.h"
#include "zuradev/ui/text/buffer/text_buffer.h"
#include "zuradev/ui/text/editing/automatic_white_space.h"
#include "zuradev/ui/text/editing/show_in_view.h"
#include "zuradev/ui/text/view/text_buffer_view.h"

namespace
{

// A tick also follows every event, and the speed of the scroll must not depend on how many of those there are.
constexpr double scroll_step_seconds = 0.015;

// Where a text fills the screen, the pointer cannot leave it. On the window's outermost pixel it counts as outside.
double beyond_edge(double at, double size, double distance)
{
    return at < 1 ? at - distance : at >= size - 1 ? at + distance : at;
}

} // namespace

selection_drag::selection_drag(zuradev_text_control& target, const selection_press& press)
    : control(&target), press(press), base(target.view->selectionSet()), action("", target.buffer()),
      pointer(press.position), translation(target.view->translation())
{
    if (!press.additive && !press.subtractive && !press.extend)
        base.clear();
}

// Not sooner, since every step starts from offsets that were taken at the press.
selection_drag::~selection_drag()
{
    trimAfterMotion(control->view);
}

drag_result selection_drag::handle_event(const px_event_t* event)
{
    if (is_typing(event))
        return drag_result::pass_through;
    if (is_release_of(event, press.button))
        return drag_result::finished;
    if (event->type != px_event_type::mouse_motion || !control->get_window())
        return drag_result::ignored;
    const rect window = control->get_window()->get_root_control()->window_space_bounds();
    const double row = control->view->lineHeight();
    pointer = { beyond_edge(event->mouse_motion.x, window.x2, row),
                beyond_edge(event->mouse_motion.y, window.y2, row) };
    if (pointer_is_inside())
        select_to_point(pointer);
    return drag_result::handled;
}

px_cursor_t selection_drag::calculate_cursor()
{
    return control->text_cursor();
}

void selection_drag::tick(double now)
{
    const bool at_rest = pointer_is_inside() && control->view->translation() == translation;
    if (at_rest || !control->get_window() || now - last_tick < scroll_step_seconds)
        return;
    last_tick = now;
    select_to_point(pointer);
}

void selection_drag::select(const std::vector<SelectionRegion>& regions, int64_t shown)
{
    const SP<TextBufferView>& view = control->view;
    SelectionSet selection = base;
    for (const SelectionRegion& region : regions)
    {
        if (!press.subtractive)
            selection.add(region);
        // Without characters it takes away only a caret. It would cut other regions in two that touch.
        else if (!region.empty() || std::ranges::count(selection, region) > 0)
            selection.subtract(region);
    }
    // Nothing could be typed without one.
    if (selection.empty())
        selection.add({ shown, shown });
    // A plugin or a reload may have shortened the text since the press.
    selection.clamp(0, view->buffer()->size());
    view->mutableSelectionSet() = std::move(selection);

    // The text must not slide away under a pointer that clicks on it.
    if (!pointer_is_inside())
        translateViewToShowPoint(view, shown, false);
    translation = view->translation();
    view->buffer()->notifySelectionModified();
}

bool selection_drag::pointer_is_inside() const
{
    // The gutter hides text that is scrolled to the left.
    const bool is_over_hidden_text = control->view->translation().x > 0 && control->is_over_gutter(pointer);
    return control->clipped_window_space_bounds().contains(pointer) && !is_over_hidden_text;
}
