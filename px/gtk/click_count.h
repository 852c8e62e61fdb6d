// Which click of a double or triple click a press of the mouse is. A later one is meant for what the first has hit, and
// that may have opened or closed a window under the pointer. So all windows count, also those of dialogs and menus.
#pragma once

#include <gdk/gdk.h>

// Counts the press of a button. False when it goes on with a click that has hit another window, or that has taken away
// what it had hit: then the press is for nobody.
bool count_press(const GdkEventButton& press);
// Of the press that was counted last: 2 for a double click, 3 for a triple one, and 1 for any other.
int get_click_count();
