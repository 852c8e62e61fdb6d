#pragma once

#include <gdk/gdk.h>

// True for a press that waits for a px_awaited_work, or has ended it.
bool keep_for_awaited_work(const GdkEvent& key);
