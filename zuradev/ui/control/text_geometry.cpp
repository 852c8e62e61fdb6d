#include "zuradev/ui/control/text_geometry.h"

#include "zuradev/ui/text/view/text_buffer_view.h"

namespace
{

constexpr double fold_column_width = 13;
constexpr double gutter_padding = 1; // in place of that column

} // namespace

double calc_gutter_width(const SP<TextBufferView>& view)
{
    const ViewStyle& style = view->style();
    if (!style.showGutter)
        return style.margin;
    return style.margin + view->gutterWidth(style.lineNumbers) +
           (style.foldButtons ? fold_column_width : gutter_padding);
}

double calc_room_above_text(const SP<TextBufferView>& view)
{
    return std::max(view->style().geometry.linePaddingTop, 0.f);
}

rect calculate_text_area(const SP<TextBufferView>& view, rect bounds)
{
    bounds.x1 += calc_gutter_width(view);
    if (!view->style().drawCentered)
        return bounds;

    const ViewStyle::Geometry& geometry = view->style().geometry;
    const double text_width = geometry.wordWrap && geometry.wrapWidth > 0 ? geometry.wrapWidth : view->viewExtents().x;
    bounds.x1 += std::floor(std::max(bounds.width() - text_width, 0.0) / 2);
    return bounds;
}
