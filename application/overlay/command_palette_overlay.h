#pragma once

#include "application/overlay/overlay_control.h"
#include "application/overlay/palette_entries.h"

struct filter_window_state;
class settings_loader;
class sheet_list;

// Finds a command by a few letters of its caption, and runs it once the document has the focus again.
class command_palette_overlay final : public overlay_control
{
public:
    static constexpr char name[] = "command_palette";

    // All are borrowed; the source may be null.
    command_palette_overlay(command_palette_command_source* source, sheet_list* sheets, filter_window_state* state,
                            settings_loader* loader);

    void show(const value& args) override;

private:
    void list_commands();
    void finish(int index);
    void on_hidden() override { commands.clear(); }

    command_palette_command_source* const source;
    sheet_list* const sheets;
    filter_window_state* const state;
    settings_loader* const loader;
    std::vector<command_t> commands; // while it is showing
};
