#pragma once

#include "application/overlay/filter_window_state.h"
#include "application/overlay/goto_anything_file_handler.h"

class edit_window;
class overlay_control;

// The window's side of its overlays and choosers: it makes them, serves goto anything, and keeps what they remember.
class window_overlays final : public goto_anything_file_handler
{
public:
    explicit window_overlays(edit_window& owner) : owner(owner) {}

    // Makes "goto_anything", "command_palette" or "quick_panel" for that group's pane; null for any other name.
    SP<overlay_control> create_overlay(const_substring name, int group);

    // The modal list "Open File".
    void prompt_select_file();

    void write_session(value_map* out) const;
    void read_session(const value_map& in);

    void extract_files(std::vector<file_entry>* out, memory_arena* arena) override;
    void begin_select() override;
    void end_select() override;
    void select_file(sheet* open_sheet) override;
    void select_file(const_substring path, bool preview) override;
    void set_find_pattern(const std::string& pattern) override;

    filter_window_state select_file_state; // of goto anything and "Open File"
    filter_window_state select_project_state;
    filter_window_state command_palette_state;

private:
    edit_window& owner;
};
