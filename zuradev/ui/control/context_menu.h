// The menu of the right mouse button in a text control. Points are in window coordinates.
#pragma once

#include "px/menu.h"

#include <optional>

class zuradev_text_control;

// The items of the packages' menu file and, over a misspelled word, its corrections before them. None when no
// package has the file.
std::optional<menu_item_t> make_context_menu(const zuradev_text_control& control, point position);

// Returns when the menu has closed. Its commands are about what is at the position: the selection or, elsewhere, a
// caret that is put there. Without a position it opens below the last caret.
void show_context_menu(zuradev_text_control& control, std::optional<point> position);
