// The tab "Find Results", which shows the report of a search through files.
#pragma once

#include "base/ref_counted.h"

#include <string>

class edit_window;
class sheet;
class text_sheet;

// Also one that a session has brought back. One that the user has saved is a file like any other.
bool is_results_tab(const sheet& tab);

// The window's own, or a new one: empty, on display, and what "next_result" walks.
SP<text_sheet> show_empty_results_tab(edit_window& window);

// It cannot be undone, and does not move the caret.
void append_results(text_sheet& tab, std::wstring_view text);
// A line of its own, if the window has the tab.
void append_to_results(const edit_window& window, const std::string& line);
