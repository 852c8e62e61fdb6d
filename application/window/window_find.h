#pragma once

#include "application/find/find_state.h"

class edit_window;
class sheet;
class zuradev_text_control;

// The window's side of finding: it points the find state at the sheet on display, and walks the results.
class window_find
{
public:
    explicit window_find(edit_window& owner);
    ~window_find();

    // Adds "find", "incremental_find", "replace" and "find_in_files" to the window's panels.
    void add_panels();

    // Runs an operation of the find state on the sheet on display, if there is one. With close_panel it then hides the
    // panel, unless that searches files.
    void find_helper(const std::function<void()>& operation, bool close_panel);

    void set_find_pattern(const std::string& pattern);

    // Has next_result walk this control if its view has a "result_file_regex"; otherwise nothing changes.
    void maybe_set_as_result_buffer(zuradev_text_control* text);
    void next_result() { step_through_results(true); }
    void prev_result() { step_through_results(false); }

    // Lets go of what belongs to a sheet that closes.
    void forget(const sheet& closing);

    find_state state;

private:
    bool is_find_panel_open() const;
    void step_through_results(bool forward);

    edit_window& owner;
    SP<zuradev_text_control> result_buffer;
};
