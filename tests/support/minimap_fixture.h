#pragma once

#include "tests/support/text_control_fixture.h"
#include "ui/settings/settings_loader.h"
#include "zuradev/ui/control/minimap_control.h"

// A text control with a minimap at its right, as a sheet has it.
class minimap_fixture : public text_control_fixture
{
public:
    explicit minimap_fixture(const std::string& marked, const std::string& options = "{}",
                             const std::vector<std::string>& shipped = {}, point size = { 400, 300 })
        : text_control_fixture(marked, options, shipped, size)
    {
        const auto layer = make_sp<settings>();
        layer->add_parent(view->options());
        layer->add_parent(services.loader()->load_settings("Minimap.corvane-settings"));
        minimap->view->options(layer);
        text->minimap = minimap.get();
        area->set_header_control(scroll_area_control::control_side::right, minimap);
        area->update_layout();
        minimap->calculate_translation();
        drain_main_queue();
    }

    const SP<zuradev_minimap_control> minimap = make_sp<zuradev_minimap_control>(view);
};
