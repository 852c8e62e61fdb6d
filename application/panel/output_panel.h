#pragma once

#include "application/panel/dialog_panel_control.h"

class settings_loader;
class TextBufferView;
class zuradev_text_control;

// The bottom panel with a read-only text, such as what a build prints.
class output_panel final : public dialog_panel_control
{
public:
    // The function gets the text control now, and at every change of its view's settings.
    output_panel(std::function<void(zuradev_text_control*)> configure, settings_loader* loader);
    ~output_panel() override;

    const SP<TextBufferView>& get_view() const;
    // Empties the text, without telling its listeners.
    void reset();

    // Gives the panel the focus only when the argument "focus" says so, since a build shows it while the user types.
    void show(sheet* shown, const value& args) override;
    void hide() override {}
    void sheet_changed(sheet*) override {}

private:
    const SP<zuradev_text_control> text;
};
