// What the mouse does to the rows of a list.
#pragma once

class table_control;
struct px_mouse_button_event_t;

// Selects, toggles or extends, and follows the button until its release, which is a click or ends a drag of the row.
void press_table_row(table_control* table, const px_mouse_button_event_t* press);
