// The look of what the desktop's toolkit draws: the menu bar, menus and dialogs. Main thread only.
#pragma once

// Colours them like the rest of the windows, over dark texts or over light ones: menus and questions at once, and file
// dialogs a moment later. A desktop that is set to high contrast keeps its own colours.
void px_set_dark_appearance(bool dark);
