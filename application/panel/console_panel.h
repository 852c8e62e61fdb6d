#pragma once

#include "application/panel/dialog_panel_control.h"
#include "application/sheet/sheet.h"
#include "base/log.h"
#include "ui/model/history_list.h"

class settings_loader;
class zuradev_widget_control;

// The bottom panel that shows the log, and takes lines for the plugin system to run.
class console_panel final : public dialog_panel_control, public log_listener
{
public:
    explicit console_panel(settings_loader* loader);
    ~console_panel() override;

    // Set by the owner. Runs each line that is entered and not empty; the view is that of the sheet on display, or
    // null. What the line prints comes back through the log.
    std::function<void(const std::string& line, const SP<TextBufferView>& view)> run_line;

    const SP<TextBufferView>& get_output_view() const;

    void on_message_logged(log_header header, const char* text) override;

    void show(sheet* shown, const value& args) override;
    void hide() override { current_sheet.reset(); }
    void sheet_changed(sheet* shown) override { current_sheet = shown; }

    bool pre_handle_event(const px_event_t* event) override;

private:
    void enter_line();
    void scroll_to_end(bool animate);

    history_list input_history{ 0 };
    const SP<zuradev_widget_control> input;
    const SP<zuradev_widget_control> output;
    SP<sheet> current_sheet;
};
