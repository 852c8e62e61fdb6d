// The modal list "Open File": the tabs, the files of the folders, and the files that have been closed.
#pragma once

#include "ui/settings/catalogue.h"

class edit_window;
struct filter_window_state;

// What is highlighted is previewed in the window; cancelling brings back what that showed before.
void run_select_file(edit_window& owner, const std::vector<const catalogue::file*>& folder_files,
                     filter_window_state* state);
