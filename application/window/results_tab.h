// The tab "Find Results", which shows the report of a search through files.
#pragma once

#include "base/ref_counted.h"

#include <string>

class edit_window;
class sheet;
class text_sheet;

// True also for a tab that a session has brought back. One that the user has saved is a file like any other.
bool is_results_tab(const sheet& tab);

// Shows the window's results tab, or a new one. It is empty, and "next_result" walks its lines.
SP<text_sheet> show_empty_results_tab(edit_window& window);

// Appends the text for good, without an undo step, and leaves the caret where it is.
void append_results(text_sheet& tab, std::wstring_view text);
// Appends a line, if the window has the tab.
void append_to_results(const edit_window& window, const std::string& line);
