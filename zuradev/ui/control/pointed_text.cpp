#include "zuradev/ui/control/pointed_text.h"

#include "zuradev/ui/control/text_control.h"
#include "zuradev/ui/text/buffer/text_buffer.h"
#include "zuradev/ui/text/render/frame_contents.h"
#include "zuradev/ui/text/view/text_buffer_view.h"

namespace
{

// Nothing in the empty space around the text.
std::optional<int64_t> letter_at(const TextBufferView& view, point p)
{
    const double room_above = std::max(view.style().geometry.linePaddingTop, 0.f);
    const int64_t nearest = view.viewToPoint(p);
    for (const int64_t letter : { nearest - 1, nearest })
    {
        if (letter < 0 || letter >= view.buffer()->size())
            continue;
        // Where the row wraps, the letter begins the next one.
        const point from = view.pointToView(letter, 0), to = view.pointToView(letter + 1);
        const double top = from.y - room_above;
        if (from.y == to.y && rect{ from.x, top, to.x, top + view.lineHeight() }.contains(p))
            return letter;
    }
    return std::nullopt;
}

point to_view(const zuradev_text_control& control, point pointer)
{
    return control.view->screenToView(pointer - control.text_origin());
}

} // namespace

bool is_on_selected_letter(const zuradev_text_control& control, point pointer)
{
    const SelectionSet& selection = control.view->selectionSet();
    if (loneCaret(selection))
        return false;
    const auto letter = letter_at(*control.view, to_view(control, pointer));
    return letter && selection.contains({ *letter, *letter + 1 });
}

bool is_over_selection(const zuradev_text_control& control, point pointer)
{
    const SelectionSet& selection = control.view->selectionSet();
    const point p = to_view(control, pointer);
    const int64_t character = letter_at(*control.view, p).value_or(control.view->viewToPoint(p));
    return selection.contains({ character, character + 1 }) || selection.contains({ 0, control.buffer()->size() });
}
