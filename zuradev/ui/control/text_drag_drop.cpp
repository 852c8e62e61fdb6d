#include "zuradev/ui/control/text_drag_drop.h"

#include "base/unicode.h"
#include "px/drag_and_drop.h"
#include "px/system_services.h"
#include "ui/widgets/drag_events.h"
#include "zuradev/core/wide_string.h"
#include "zuradev/ui/control/mouse_selection.h"
#include "zuradev/ui/control/pointed_text.h"
#include "zuradev/ui/control/text_control.h"
#include "zuradev/ui/control/view_setting.h"
#include "zuradev/ui/text/buffer/text_buffer.h"
#include "zuradev/ui/text/editing/scoped_action.h"
#include "zuradev/ui/text/render/visible_regions.h"
#include "zuradev/ui/text/view/text_buffer_view.h"

namespace
{

// The dragged regions. Under a name they follow the edit that a drop makes in the same document.
constexpr char drag_area_key[] = "drag_area";

// The ends of a region count, and carets do not.
bool covers_text_at(const SelectionSet& regions, int64_t position)
{
    const auto [first, last] = visibleRegions({ position, position }, regions);
    return !std::all_of(regions.begin() + ptrdiff_t(first), regions.begin() + ptrdiff_t(last),
                        std::mem_fn(&SelectionRegion::empty));
}

// Where the text that is being dragged comes from. Null for another program's, and once it has arrived in the editor.
const zuradev_text_control* g_dragged_from = nullptr;

// The text, which may be long, is fetched only where somebody takes it.
class text_drag_source final : public px_drag_source, public px_shared_data
{
public:
    explicit text_drag_source(const zuradev_text_control& control) : selection(*control.view->selection())
    {
        selection.auxSelection(drag_area_key) = { .regions = selection.selectionSet(), .flags = AuxSelection::Hidden };
        g_dragged_from = &control;
    }
    ~text_drag_source() override
    {
        g_dragged_from = nullptr;
        selection.eraseAuxSelection(drag_area_key);
    }

    void set_string(const_substring) override {}
    bool can_extract_string() override { return true; }
    bool extract_string(string_buffer* out) override
    {
        out->clear();
        selection.buffer().appendJoined(selection.auxSelection(drag_area_key).regions, out);
        return true;
    }

    void drag_finished(px_drag_action_t action) override
    {
        // Whatever another program says, it has got a copy.
        if (action != px_drag_move || g_dragged_from)
            return;
        const SelectionSet dragged = selection.auxSelection(drag_area_key).regions;
        for (size_t i = dragged.size(); i-- > 0;)
            selection.buffer().eraseCharacters(dragged[i]);
    }

private:
    TextBufferSelection& selection;
};

bool is_document(const zuradev_text_control& control)
{
    return !view_setting(control.view, "is_widget", false);
}

class drag_drop_helper final : public drag_handler
{
public:
    drag_drop_helper(zuradev_text_control& control, point press, px_button_t button)
        : control(&control), press(press), button(button)
    {}

    drag_result handle_event(const px_event_t* event) override
    {
        if (dragging)
            return drag_result::ignored;
        if (event->type == px_event_type::mouse_motion)
        {
            if (!is_drag({ event->mouse_motion.x, event->mouse_motion.y }))
                return drag_result::handled;
            drag_selection();
            return drag_result::finished;
        }
        if (!is_release_of(event, button) && !is_typing(event))
            return drag_result::ignored;
        place_caret(*control, press);
        return is_typing(event) ? drag_result::pass_through : drag_result::finished;
    }

private:
    bool is_drag(point pointer) const
    {
        const int threshold = px_drag_threshold();
        return std::abs(pointer.x - press.x) > threshold || std::abs(pointer.y - press.y) > threshold;
    }

    // The drop happens inside the call. Meanwhile the open action also keeps the document from being read again.
    void drag_selection()
    {
        dragging = true;
        const ScopedAction action("", control->buffer());
        text_drag_source source(*control);
        px_begin_drag(control->get_px_window(), &source, &source, px_drag_copy | px_drag_move, true);
    }

    const SP<zuradev_text_control> control;
    const point press;
    const px_button_t button;
    bool dragging = false; // the main loop runs during the desktop's drag, and may bring further events
};

} // namespace

bool can_drag_text_at(const zuradev_text_control& control, point position)
{
    return control.view->style().dragText && is_on_selected_letter(control, position);
}

SP<drag_handler> make_drag_drop_helper(zuradev_text_control& control, point press, px_button_t button)
{
    return make_sp<drag_drop_helper>(control, press, button);
}

bool can_drop_at(const TextBufferView& view, int64_t position)
{
    const auto drags_from_there = [&](const TextBufferSelection* selection) {
        const AuxSelection* dragged = selection->findAuxSelection(drag_area_key);
        return dragged && covers_text_at(dragged->regions, position);
    };
    return !view.buffer()->isReadOnly() && !covers_text_at(view.selectionSet(), position) &&
           std::ranges::none_of(view.buffer()->selections(), drags_from_there);
}

unsigned choose_drop_action(const zuradev_text_control& target, point position, unsigned offered)
{
    if (!can_drop_at(*target.view, target.window_to_position(position)))
        return px_drag_none;
    const bool moves = g_dragged_from && (g_dragged_from->buffer() == target.buffer() ||
                                          (is_document(*g_dragged_from) && is_document(target)));
    const unsigned wanted = moves ? px_drag_move : px_drag_copy;
    return offered & wanted ? wanted : offered;
}

bool drop_text(TextBufferView& view, int64_t position, px_shared_data* data)
{
    string_buffer bytes;
    if (!can_drop_at(view, position) || !data->extract_string(&bytes))
        return false;
    std::string text = replace_invalid_utf8(bytes);
    normaliseNewlines(text);
    // A field of one line could take only a part, and the source would erase it all.
    const bool fits = !view.control || view.control->allow_newlines() || text.find('\n') == text.npos;
    if (text.empty() || !fits)
        return false;

    const ScopedAction action("", view.buffer());
    const int64_t inserted = view.buffer()->insertUtf8(position, text);
    SelectionSet& selection = view.mutableSelectionSet();
    selection.clear();
    selection.add({ position, position + inserted });
    g_dragged_from = nullptr;
    return true;
}
