#pragma once

#include <string>

class control;

// A new control that shows the text, for get_tool_tip. Null for an empty text.
control* make_tool_tip(const std::string& text);
