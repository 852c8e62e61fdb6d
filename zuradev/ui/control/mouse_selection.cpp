#include "zuradev/ui/control/mouse_selection.h"

#include "ui/window/window.h"
#include "zuradev/ui/control/text_control.h"
#include "zuradev/ui/control/text_drag_drop.h"
#include "zuradev/ui/control/view_setting.h"
#include "zuradev/ui/text/buffer/text_buffer.h"
#include "zuradev/ui/text/editing/hard_lines.h"
#include "zuradev/ui/text/editing/selection_operations.h"
#include "zuradev/ui/text/editing/word_classes.h"

namespace
{

// Gives the character, the word or the line at a position.
using unit_function = SelectionRegion (*)(const SP<TextBufferView>& view, int64_t position);

SelectionRegion caret_at(const SP<TextBufferView>&, int64_t position)
{
    return { position, position };
}

SelectionRegion line_at(const SP<TextBufferView>& view, int64_t position)
{
    return expandToShownLineIncludingNewline(view, { position, position });
}

// In command mode a caret stands on a character, and the line feed counts as one only in an empty line.
int64_t clamp_command_mode_caret(const TextBuffer& buffer, int64_t position)
{
    return position - (position > 0 && buffer.character(position) == '\n' && buffer.character(position - 1) != '\n');
}

// At a soft wrap the caret stands in the row that was pointed at, which its xpos tells.
SelectionRegion in_row_of(const TextBufferView& view, SelectionRegion region, double x)
{
    const point place = view.pointToView(region.b, x);
    if (place.y != view.pointToView(region.b).y)
        region.xpos = place.x;
    return region;
}

class text_drag_handler final : public selection_drag
{
public:
    text_drag_handler(zuradev_text_control& control, const selection_press& press, unit_function unit)
        : selection_drag(control, press), unit(unit), anchor(control.window_to_position(press.position))
    {
        // It may become shorter, so it is none of those that stay.
        if (press.extend && !base.empty())
        {
            extended = base.back();
            base.erase(base.end() - 1);
        }
    }

    ~text_drag_handler() override
    {
        const SP<TextBufferView>& view = control->view;
        if (!view_setting(view, "command_mode", false))
            return;
        SelectionSet clamped;
        for (const SelectionRegion region : view->selectionSet())
            clamped.add(region.empty() ? caret_at(view, clamp_command_mode_caret(*view->buffer(), region.b)) : region);
        view->mutableSelectionSet() = std::move(clamped);
    }

    // What the press selects stays selected, whichever way the drag goes.
    void begin(unit_function pressed_unit)
    {
        initial = pressed_unit(control->view, anchor);
        select_under(press.position, extended ? extend_to(initial, initial.a) : initial, initial.a);
    }

private:
    void select_to_point(point in_window) override
    {
        const int64_t position = control->window_to_position(in_window);
        const SelectionRegion reached = unit(control->view, position);
        select_under(in_window, extended ? extend_to(reached, position) : drag_to(reached, position), position);
    }

    void select_under(point in_window, SelectionRegion region, int64_t position)
    {
        const double x = control->view->screenToView(in_window - control->text_origin()).x;
        select({ in_row_of(*control->view, region, x) }, position);
    }

    // Until the pointer has left what the press has selected, that stays as it is.
    SelectionRegion drag_to(SelectionRegion reached, int64_t position) const
    {
        const SelectionRegion both = initial.cover(reached);
        return both == initial ? initial : towards(position, both, anchor);
    }

    // Beyond the anchor the other way, all that was selected stays so.
    SelectionRegion extend_to(SelectionRegion reached, int64_t position) const
    {
        const auto [a, b] = std::pair(extended->a, extended->b);
        const bool beyond_anchor = a < b ? position < a : position > a;
        const int64_t fixed = beyond_anchor ? b : a;
        return towards(position, reached.cover({ fixed, fixed }), fixed);
    }

    // The caret follows the pointer.
    static SelectionRegion towards(int64_t position, SelectionRegion region, int64_t from)
    {
        return position < from ? SelectionRegion(region.end(), region.begin())
                               : SelectionRegion(region.begin(), region.end());
    }

    const unit_function unit;
    const int64_t anchor;
    SelectionRegion initial;
    std::optional<SelectionRegion> extended;
};

// The corners are in view coordinates. The carets are on the side of `end`.
std::vector<SelectionRegion> find_columns(const TextBufferView& view, point start, point end)
{
    const double step = end.y > start.y ? view.lineHeight() : -view.lineHeight();
    const auto rows = int64_t((end.y - start.y) / step) + 1;
    std::vector<SelectionRegion> regions;
    for (int64_t row = 0; row < rows; row++)
    {
        const double y = start.y + double(row) * step;
        const SelectionRegion region(view.viewToPoint({ start.x, y }), view.viewToPoint({ end.x, y }));
        regions.push_back(in_row_of(view, region, end.x));
    }
    if (!std::ranges::all_of(regions, &SelectionRegion::empty))
        std::erase_if(regions, std::mem_fn(&SelectionRegion::empty));
    return regions;
}

class rect_drag_handler final : public selection_drag
{
public:
    rect_drag_handler(zuradev_text_control& control, const selection_press& press)
        : selection_drag(control, press), start(to_view(press.position))
    {}

    void select_to_point(point in_window) override
    {
        const point end = to_view(in_window);
        select(find_columns(*control->view, start, end), control->view->viewToPoint(end));
    }

private:
    point to_view(point in_window) const { return control->view->screenToView(in_window - control->text_origin()); }

    const point start;
};

// A listener to the selection may have taken the control out of its window. The drag then ends here.
void hand_to_window(zuradev_text_control& control, SP<drag_handler> drag)
{
    if (control.get_window())
        control.get_window()->begin_drag(std::move(drag));
}

SP<text_drag_handler> select_text(zuradev_text_control& control, const selection_press& press,
                                  unit_function pressed_unit, unit_function dragged_unit)
{
    if (!control.has_input_focus())
        control.acquire_input_focus();
    const auto drag = make_sp<text_drag_handler>(control, press, dragged_unit);
    drag->begin(pressed_unit);
    return drag;
}

void begin_text_drag(zuradev_text_control& control, const selection_press& press, unit_function pressed_unit,
                     unit_function dragged_unit)
{
    const SP<zuradev_text_control> keep = &control;
    hand_to_window(control, select_text(control, press, pressed_unit, dragged_unit));
}

// Opens a result, such as a build's error, if the press is on one.
bool open_result(zuradev_text_control& control, const selection_press& press)
{
    if (!find_result(control.view, control.window_to_position(press.position), control.result_callback))
        return false;
    px_drop_further_clicks(); // the file may now be where the result was
    return true;
}

void select_columns(zuradev_text_control& control, const selection_press& press)
{
    const SP<zuradev_text_control> keep = &control;
    control.acquire_input_focus();
    const auto drag = make_sp<rect_drag_handler>(control, press);
    drag->select_to_point(press.position);
    hand_to_window(control, drag);
}

void select_everything(zuradev_text_control& control, const selection_press& press)
{
    const ScopedAction action(press.subtractive ? "" : "select_all", control.buffer());
    if (press.subtractive)
        control.view->mutableSelectionSet() = SelectionSet({ 0, 0 });
    else
        selectAll(control.view);
}

} // namespace

void drag_select(zuradev_text_control& control, const selection_press& press)
{
    const bool over_gutter = control.is_over_gutter(press.position);
    switch (press.by)
    {
    case selection_unit::characters:
        if (over_gutter)
            begin_text_drag(control, press, line_at, caret_at);
        else if (press.is_plain() && can_drag_text_at(control, press.position))
            hand_to_window(control, make_drag_drop_helper(control, press.position, press.button));
        else
            begin_text_drag(control, press, caret_at, caret_at);
        break;
    case selection_unit::words:
        if (over_gutter)
            select_everything(control, press);
        else if (!open_result(control, press))
            begin_text_drag(control, press, expandPointToWord, expandPointToWordStrict);
        break;
    case selection_unit::lines: begin_text_drag(control, press, line_at, line_at); break;
    case selection_unit::columns: select_columns(control, press); break;
    }
}

void place_caret(zuradev_text_control& control, point in_window)
{
    const SP<zuradev_text_control> keep = &control;
    select_text(control, { .position = in_window }, caret_at, caret_at);
}
