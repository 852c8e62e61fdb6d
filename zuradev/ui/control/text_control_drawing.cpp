#include "zuradev/ui/control/text_control.h"

#include "zuradev/ui/control/minimap_control.h"

void zuradev_text_control::draw(px_render_context* context, rect area)
{
    painter.draw(context, area);
    update_auto_complete_window_position();
}

void zuradev_text_control::mark_changes_dirty()
{
    painter.mark_changes_dirty();
    if (minimap)
        minimap->mark_changes_dirty();
}

void zuradev_text_control::update_carets()
{
    carets.update();
    fold_buttons.update();
}

void zuradev_text_control::restart_carets()
{
    carets.restart_phase();
    update_carets();
}
