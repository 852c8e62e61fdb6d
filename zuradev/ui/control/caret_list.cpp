#include "zuradev/ui/control/caret_list.h"

#include "base/clock.h"
#include "px/system_services.h"
#include "zuradev/ui/control/caret_control.h"
#include "zuradev/ui/control/text_control.h"
#include "zuradev/ui/control/text_drag_drop.h"
#include "zuradev/ui/control/text_geometry.h"
#include "zuradev/ui/text/buffer/text_buffer.h"
#include "zuradev/ui/text/layout/unicode_font.h"
#include "zuradev/ui/text/render/token_renderer.h"
#include "zuradev/ui/text/render/visible_regions.h"
#include "zuradev/ui/text/view/text_buffer_view.h"

namespace
{

constexpr double caret_thickness = 2; // of a wide one

double rounded(double x)
{
    return std::floor(x + 0.5);
}

// The bounds of carets, in the coordinates of the text control.
struct caret_shapes
{
    explicit caret_shapes(const zuradev_text_control& owner)
        : view(*owner.view), text_left(calculate_text_area(owner.view, owner.local_bounds()).x1),
          room_above(calc_room_above_text(owner.view)),
          height(view.font()->lineHeight + room_above + std::max(view.style().geometry.linePaddingBottom, 0.f))
    {}

    // Takes the place of a text, and fills its row.
    rect bar(point p) const
    {
        const double x = text_left + rounded(p.x), y = rounded(p.y - room_above);
        return { x, y, x + caret_thickness, y + height };
    }

    rect underline(point p, int64_t position) const
    {
        const wchar_t c = position < view.buffer()->size() ? view.buffer()->character(position) : L' ';
        const double width = rounded(view.font()->charWidth(c == '\t' || c == '\n' ? L'x' : c));
        const rect upright = bar(p);
        return { upright.x1, upright.y2 - 1, upright.x1 + width + 1, upright.y2 + 1 };
    }

    bool is_in_sight(rect shape) const
    {
        const interval2d area = view.viewArea();
        return intersects(shape, { text_left + area.x0, area.y0, text_left + area.x1, area.y1 });
    }

    const TextBufferView& view;
    const double text_left;
    const double room_above; // above the text, in its row
    const double height;
};

} // namespace

void caret_list::update()
{
    const ViewStyle& style = owner.view->style();
    if (std::exchange(inverse_caret_state, style.inverseCaretState) != style.inverseCaretState)
        restart_phase();

    const std::vector<rect> wanted = places();
    for (; carets.size() > wanted.size(); carets.pop_back())
        owner.remove_child(carets.back());
    if (wanted.empty())
        return;

    const caret_control::look look{ color(style.caret), style.wideCaret, calc_gutter_width(owner.view) };
    const double period = style.caretBlinkInterval != 0 ? style.caretBlinkInterval : px_caret_blink_time();
    for (size_t i = 0; i < wanted.size(); i++)
    {
        if (i == carets.size())
            owner.add_child(carets.emplace_back(new caret_control));
        carets[i]->set_bounds(wanted[i]);
        carets[i]->set_look(look);
        carets[i]->set_blink({ style.caretStyle, period, caret_phase_start });
    }
}

void caret_list::restart_phase()
{
    caret_phase_start = time_now_seconds();
}

std::vector<rect> caret_list::places() const
{
    const TextBufferView& view = *owner.view;
    if (view.buffer()->isReading() || (!drop_point && !owner.has_input_focus()))
        return {};

    const caret_shapes shapes(owner);
    if (drop_point)
    {
        const int64_t position = owner.window_to_position(*drop_point);
        return can_drop_at(view, position) ? std::vector{ shapes.bar(view.pointToView(position)) }
                                           : std::vector<rect>();
    }

    const bool underlined = view.overwrite != view.style().inverseCaretState;
    const std::vector<SelectionRegion> stretches = visibleStretches(*view.layout(), view.viewArea());
    std::vector<SelectionRegion> shown;
    forEachVisibleRegion(stretches, view.selectionSet(), [&](SelectionRegion region) {
        if (!std::ranges::any_of(stretches, [&](SelectionRegion stretch) { return stretch.contains(region.b); }))
            return;
        // The underline of a forward selection lies under its last character.
        const int64_t position = region.b - (underlined && region.b > region.a);
        shown.emplace_back(position, position, region.xpos);
    });

    const std::vector<point> points = view.layout()->caretsToView(shown);
    std::vector<rect> found;
    for (size_t i = 0; i < shown.size(); i++)
    {
        const rect place = underlined ? shapes.underline(points[i], shown[i].b) : shapes.bar(points[i]);
        // Many carets in a fold share one place.
        if (shapes.is_in_sight(place) && (found.empty() || found.back() != place))
            found.push_back(place);
    }
    return found;
}
