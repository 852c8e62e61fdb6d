#pragma once

class zuradev_text_control;

// To be called at each motion of a drag over the text. While the pointer is held at an edge, the text scrolls that way.
void scroll_for_drop(zuradev_text_control& control);
