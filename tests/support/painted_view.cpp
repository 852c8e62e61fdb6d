#include "tests/support/painted_view.h"

#include "ui/settings/settings.h"

namespace
{

constexpr double fold_column = 13;

} // namespace

painted_view::painted_view(engine_fixture& engine, const std::string& marked, int width, int height,
                           const std::string& options)
    : view_fixture(marked, "{'syntax': 'Packages/C++/C++.tmLanguage'}"), width(width), height(height)
{
    view->options()->add_parent(engine.loader()->load_settings("Preferences.corvane-settings"));
    drain_main_queue();
    set(options);
    resize(width - text_left(), height);
}

double painted_view::text_left() const
{
    return view->style().margin + view->gutterWidth(view->style().lineNumbers) + fold_column;
}

void painted_view::paint(const picture& target, std::optional<rect> clip) const
{
    const rect whole{ 0, 0, double(width), double(height) };
    target.context->push_state();
    target.context->restrict_clip_rect(clip.value_or(whole));
    target.context->draw_rect(whole, color(view->style().background));
    paint_contents(target.context);
    target.context->pop_state();
}

void painted_view::paint_contents(px_render_context* context) const
{
    const px_canvas::Loan loan(g_canvas, context);
    std::vector<interval2d> highlights;
    view->drawGutter(g_canvas, view->viewArea(), view->style().lineNumbers, true, highlights);

    const double left = text_left(), scroll = view->renderTranslation().x;
    for (interval2d& row : highlights)
        row = { row.x0 - left, row.y0, scroll + width, row.y1 };
    context->push_state();
    context->restrict_clip_rect({ left, 0, double(width), double(height) });
    context->translate(left + 1 - scroll, 0);
    view->draw(g_canvas, true, highlights);
    context->pop_state();
}

void painted_view::paint_minimap(const picture& target, rect where)
{
    if (!minimap)
    {
        minimap = buffer->addView(g_canvas);
        minimap->useSelectionFrom(view);
        minimap->options(view->options());
        minimap->wrapWidth(view->wrapWidth());
        minimap->viewport.zoomLevel = view->lineHeight() / 2;
    }
    minimap->viewport.width = where.width();
    minimap->viewport.height = where.height();

    target.context->push_state();
    target.context->restrict_clip_rect(where);
    target.context->draw_rect(where, color(view->style().background));
    target.context->translate(where.x1, where.y1);
    const px_canvas::Loan loan(g_canvas, target.context, 1 / minimap->zoomLevel());
    minimap->draw(g_canvas, true, {});
    target.context->pop_state();
}
