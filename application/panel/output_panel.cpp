#include "application/panel/output_panel.h"

#include "application/panel/console_scroll_area_control.h"
#include "application/panel/panel_parts.h"
#include "ui/control/size_change.h"
#include "ui/settings/value_conversion.h"
#include "ui/widgets/grid_container.h"
#include "zuradev/ui/control/widget_control.h"
#include "zuradev/ui/text/buffer/text_buffer.h"
#include "zuradev/ui/text/view/text_buffer_view.h"

output_panel::output_panel(std::function<void(zuradev_text_control*)> configure, settings_loader* loader)
    : text(new zuradev_widget_control({ loader }, false))
{
    text->buffer()->setReadOnly(true);
    const auto area = make_sp<console_scroll_area_control>(text, text.get());
    // It follows what is printed, until the user scrolls away from the end.
    area->stick_to_top = false;

    const auto grid = make_sp<grid_container>(1, 1);
    grid->row_weights[0] = grid->column_weights[0] = 1;
    grid->add_managed_child(area, 0, 0);
    add_child(make_panel_frame(grid));

    if (!configure)
        return;
    text->view->addSettingsChangedCallback(this, [this, configure] { configure(text.get()); });
    configure(text.get());
}

output_panel::~output_panel()
{
    text->view->clearCallbacksByTag(this);
}

const SP<TextBufferView>& output_panel::get_view() const
{
    return text->view;
}

void output_panel::show(sheet*, const value& args)
{
    bool focus = false;
    if (get_child(args, "focus", &focus) && focus)
        text->acquire_input_focus();
}

void output_panel::reset()
{
    text->buffer()->clear(false);
    text->view->selection()->eraseAuxSelection("match");
    text->view->setTranslation({}, false);
    report_size_change(text.get());
    text->mark_dirty();
}
