#pragma once

class zuradev_text_control;

// For each motion of a drag over the text: while the pointer is held at an edge of the view, the text scrolls that way.
void scroll_for_drop(zuradev_text_control& control);
