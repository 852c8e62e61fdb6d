// Closing sheets, with the question about unsaved changes. The main loop runs during each question, so the sheets are
// held, and those that leave the window meanwhile are passed over.
#pragma once

#include "base/ref_counted.h"

#include <functional>
#include <vector>

class edit_window;
class sheet;

// Answers false when the user keeps the sheet open. The flags are those of sheet_list::remove_sheet.
bool close_sheet(edit_window& owner, SP<sheet> closing, unsigned flags);

// Closes the tabs from the last to the first, until the user keeps one open.
void close_backwards(edit_window& owner, const std::vector<sheet*>& tabs);

// Asks about each tab with changes that is concerned, beginning with the one on display, and closes none. False at the
// first that the user keeps open.
bool ask_about_sheets(edit_window& owner, const std::function<bool(const sheet&)>& is_concerned);
