// Tells the control's parent, if it has one, that the control's calculate_size has another answer.
#pragma once

class control;

void report_size_change(control* changed);

// Does so on the next turn of the main loop, for a change that is about to be made. Keeps the control alive until then.
void report_size_change_later(control* changing);

// A container calls this when a child has changed its size. One that has no size yet is laid out when it gets one.
void request_layout_and_report(control* container);
