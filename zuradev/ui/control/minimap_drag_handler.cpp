#include "zuradev/ui/control/minimap_drag_handler.h"

#include "px/event.h"
#include "zuradev/ui/control/minimap_control.h"
#include "zuradev/ui/text/view/text_buffer_view.h"

minimap_drag_handler::minimap_drag_handler(SP<zuradev_minimap_control> pressed, point press)
    : minimap(std::move(pressed)), start_translation(minimap->text_view->translation())
{
    const rect box = minimap->viewport_box();
    grab_offset = box.contains(press) ? press.y - box.y1 : box.height() / 2;
    if (!box.contains(press))
        update(press.y);
}

minimap_drag_handler::~minimap_drag_handler() = default;

drag_result minimap_drag_handler::handle_event(const px_event_t* event)
{
    const px_mouse_button_event_t& click = event->mouse_button;
    if (event->type == px_event_type::mouse_motion)
        update(minimap->to_local({ event->mouse_motion.x, event->mouse_motion.y }).y);
    else if (event->type == px_event_type::mouse_button && click.button == px_button_t::left &&
             click.action == px_button_action_t::released)
        return drag_result::finished;
    else if (event->type == px_event_type::key && event->key.pressed && event->key.key == px_key_escape)
    {
        minimap->text_view->setTranslation(start_translation, true);
        return drag_result::finished;
    }
    return drag_result::handled;
}

void minimap_drag_handler::update(double pointer_y)
{
    TextBufferView& text = *minimap->text_view;
    const double track = std::min(minimap->content_height(), minimap->bounds().height());
    const double travel = std::max(track - minimap->viewport_box().height(), 1.0);
    const double fraction = std::max((pointer_y - grab_offset) / travel, 0.0);
    // The scroll area may clamp it, and then tells the view nothing if the position stays the same.
    const double y = std::min(fraction * text.maximumContainedTranslation().y, text.maximumTranslation().y);
    text.setTranslation({ 0, std::floor(y) }, false);
}
