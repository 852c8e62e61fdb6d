#pragma once

#include <functional>

class window;

// Runs the function after the delay, unless the window has been deleted by then. The window outlives the call, even
// when it is closed within it.
void set_window_timeout(const window& owner, std::function<void()> function, int ms);
