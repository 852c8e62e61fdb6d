#pragma once

#include "application/overlay/filter_window.h"
#include "application/overlay/overlay_control.h"

// The list that plugins show. It is given its rows by init, and is then shown by the window.
class quick_panel_overlay final : public overlay_control
{
public:
    static constexpr char name[] = "quick_panel";

    ~quick_panel_overlay() override { call_on_done(-1); }

    // Listener and state may be null. on_done may be empty; it is called exactly once, when the panel has gone: with
    // the index that was chosen, or -1.
    void init(filter_window::handler* listener, std::unique_ptr<filter_source> source, filter_window_state* state,
              settings_loader* loader, int selected, bool single_line, bool monospace,
              std::function<void(int)> on_done);

    void show(const value& args) override;

private:
    double wanted_width() override;
    void on_hidden() override { call_on_done(std::exchange(chosen, -1)); }
    void call_on_done(int index);

    std::function<void(int)> on_done;
    int chosen = -1;
    double text_width = 0;
};
