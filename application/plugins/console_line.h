#pragma once

#include "base/ref_counted.h"

#include <string>

class edit_window;
class TextBufferView;

// Runs a line of the console in "__main__", with the names "window" and "view" set meanwhile; either may be null. The
// value of an expression, or the error, is printed.
void exec_string_with_context(const std::string& code, edit_window* window, const SP<TextBufferView>& view);
