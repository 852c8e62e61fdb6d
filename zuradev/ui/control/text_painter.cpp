#include "zuradev/ui/control/text_painter.h"

#include "base/clock.h"
#include "px/main_queue.h"
#include "px/paint_at_once.h"
#include "px/render_context.h"
#include "zuradev/ui/control/edge_shades.h"
#include "zuradev/ui/control/text_control.h"
#include "zuradev/ui/control/text_geometry.h"
#include "zuradev/ui/text/buffer/text_buffer.h"
#include "zuradev/ui/text/layout/unicode_font.h"
#include "zuradev/ui/text/render/fingerprint_canvas.h"
#include "zuradev/ui/text/render/frame_contents.h"
#include "zuradev/ui/text/render/px_canvas.h"
#include "zuradev/ui/text/view/text_buffer_view.h"

namespace
{

constexpr double text_inset = 1; // leaves room for a caret before the first character

constexpr uint8_t shadow_alpha = 128;
constexpr double top_fade_height = 5;

constexpr int64_t glance_ms = 250;

constexpr double progress_delay_seconds = 0.5;
constexpr int progress_frame_ms = 16;
constexpr double progress_bar_share = 0.75; // of the control's width
constexpr double progress_bar_height = 2;
constexpr float progress_track_strength = 0.2f;

// Where the parts of one frame lie, in the control's coordinates, and how each is drawn.
struct text_frame
{
    explicit text_frame(const zuradev_text_control& owner)
        : owner(owner), view(*owner.view), style(view.style()), scroll(view.renderTranslation()),
          gutter_width(calc_gutter_width(owner.view)),
          text_left(calculate_text_area(owner.view, owner.local_bounds()).x1), visible{
              scroll.x, scroll.y, scroll.x + gutter_width + view.viewport.width, scroll.y + view.viewport.height
          }
    {}

    void draw_backgrounds(px_render_context* context, rect area) const
    {
        // Without fold buttons, the point of padding behind the numbers belongs to the text.
        const double split = scroll.x + gutter_width - (style.foldButtons ? 0 : 1);
        if (area.x2 > split)
            context->draw_rect({ std::max(split, area.x1), area.y1, area.x2, area.y2 }, color(style.background));
        if (area.x1 < split)
            context->draw_rect({ area.x1, area.y1, std::min(split, area.x2), area.y2 }, color(style.gutter));
    }

    void draw_progress_bar(px_render_context* context) const
    {
        const double length = std::floor(progress_bar_share * visible.width());
        const double x = std::floor(visible.x1 + (visible.width() - length) / 2);
        const double y = std::floor(visible.y1 + visible.height() / 2);
        const fcolor fill = style.selectionStyle.background;
        context->draw_rect({ x, y, x + length, y + progress_bar_height },
                           color(lerp(progress_track_strength, fill, style.background)));
        context->draw_rect({ x, y, x + length * view.buffer()->readProgress(), y + progress_bar_height }, color(fill));
    }

    void draw_contents(px_render_context* context) const
    {
        const px_canvas::Loan loan(g_canvas, context);
        context->push_state();
        context->translate(scroll.x, scroll.y);
        const std::vector<interval2d> highlights = draw_gutter(g_canvas);
        context->restrict_clip_rect({ gutter_width, 0, visible.width(), visible.height() });
        context->translate(text_left + text_inset - scroll.x, 0);
        draw_text(g_canvas, highlights);
        context->pop_state();
    }

    // Answers the highlighted rows as the text draws them.
    std::vector<interval2d> draw_gutter(Canvas* canvas) const
    {
        std::vector<interval2d> highlights;
        if (style.showGutter)
            view.drawGutter(canvas, view.viewArea(), style.lineNumbers, owner.has_input_focus(), highlights);
        for (interval2d& row : highlights)
            row = { row.x0 - text_left, row.y0, visible.x2, row.y1 };
        return highlights;
    }

    void draw_text(Canvas* canvas, const std::vector<interval2d>& highlights) const
    {
        if (view.buffer()->size() == 0 && !owner.hint_text.empty())
            view.font()->draw({ 0, style.geometry.linePaddingTop }, owner.hint_text, color(style.gutterForeground),
                              false);
        else
            view.draw(canvas, owner.has_input_focus(), highlights);
    }

    bool goes_on_to_the_right() const { return !style.geometry.wordWrap && scroll.x < view.maximumTranslation().x; }

    void draw_edge_shades(px_render_context* context) const
    {
        color dark(style.shadow), clear = dark;
        dark.a = shadow_alpha;
        clear.a = 0;
        const double left = visible.x1 + text_left, right = visible.x2, width = style.shadowWidth;
        if (scroll.x > 0)
            blend_horizontal_gradient(context, { left, visible.y1, left + width, visible.y2 }, dark, clear);
        if (goes_on_to_the_right())
            blend_horizontal_gradient(context, { right - width, visible.y1, right, visible.y2 }, clear, dark);
        if (scroll.y > 0)
            blend_top_fade(context, { visible.x1, visible.y1, right, visible.y1 + top_fade_height },
                           color(style.background));
    }

    const zuradev_text_control& owner;
    TextBufferView& view;
    const ViewStyle& style;
    const point scroll;
    const double gutter_width;
    const double text_left; // beyond the gutter when the text is centred
    const rect visible;
};

} // namespace

text_painter::text_painter(zuradev_text_control& owner)
    : owner(owner), changes(owner, *owner.buffer(), [this] { return take_fingerprint(); })
{}

void text_painter::draw(px_render_context* context, rect area)
{
    // The comparison that follows knows nothing of a line that is shown early, and has it painted once more.
    if (!showing_typed_line)
        changes.painted();

    const text_frame frame(owner);
    painted_scroll = frame.scroll;
    frame.draw_backgrounds(context, area);
    const TextBuffer& buffer = *owner.buffer();
    if (!first_shown && !buffer.isReading())
        first_shown = time_now_milliseconds();
    if (buffer.isReading())
    {
        if (buffer.readElapsedSeconds() > progress_delay_seconds)
            frame.draw_progress_bar(context);
        return redraw_while_loading();
    }
    frame.draw_contents(context);
    frame.draw_edge_shades(context);
}

void text_painter::mark_changes_dirty()
{
    changes.mark_changes_dirty();
    if (owner.buffer()->isReading() && owner.get_window())
        redraw_while_loading();
}

void text_painter::show_typed_line()
{
    const std::optional<int64_t> caret = loneCaret(owner.view->selectionSet());
    px_window_t* window = owner.get_px_window();
    if (!caret || !window || owner.buffer()->isReading() || owner.view->renderTranslation() != painted_scroll)
        return;
    const double top = owner.position_to_window(*caret).y - calc_room_above_text(owner.view);
    const rect seen = owner.clipped_window_space_bounds();
    const rect line = intersect({ seen.x1, top, seen.x2, top + owner.view->lineHeight() }, seen);
    if (line.empty())
        return;
    showing_typed_line = true;
    px_paint_rect_at_once(window, int(line.x1), int(line.y1), int(std::ceil(line.x2)), int(std::ceil(line.y2)));
    showing_typed_line = false;
}

bool text_painter::has_been_seen() const
{
    return first_shown && time_now_milliseconds() - *first_shown >= glance_ms;
}

Fingerprint text_painter::take_fingerprint() const
{
    const text_frame frame(owner);
    const ViewStyle& style = frame.style;
    FingerprintCanvas canvas(g_canvas, frame.visible, frame.scroll.x);
    for (const fcolor& colour : { style.background, style.gutter, style.shadow })
        canvas.dependOn(colour);
    for (const double number : { frame.gutter_width, frame.text_left, double(style.foldButtons),
                                 double(style.shadowWidth), double(frame.goes_on_to_the_right()) })
        canvas.dependOn(number);
    frame.draw_text(&canvas, frame.draw_gutter(&canvas));
    return canvas.finish();
}

// No frame comes before the progress bar is due: it would show nothing new, and slow the reader down.
void text_painter::redraw_while_loading()
{
    if (std::exchange(redraw_pending, true))
        return;
    const int until_due = int(std::ceil((progress_delay_seconds - owner.buffer()->readElapsedSeconds()) * 1000));
    px_set_timeout(
        [this, control = SP<zuradev_text_control>(&owner)] {
            redraw_pending = false;
            if (!control->buffer()->isReading())
                return;
            control->update_carets(); // nobody is told when a read begins
            control->mark_dirty();
        },
        std::max(until_due, progress_frame_ms));
}
