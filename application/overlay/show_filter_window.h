// The modal chooser: a filter_window in a dialog of its own.
#pragma once

#include "application/overlay/filter_window.h"

// Answers the index of the entry that was chosen, or -1. The dialog takes over the entries and their arena, and has the
// theme, the keys and the mouse map of its parent. Listener and state may be null; the main queue runs meanwhile, so
// the caller holds whatever owns them.
int show_filter_window(window* parent, settings_loader* loader, filter_window::handler* listener,
                       filter_window_state* state, int selected, const char* caption,
                       std::vector<filter_entry>* entries, std::unique_ptr<memory_arena> arena);
