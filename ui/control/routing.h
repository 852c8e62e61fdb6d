// Finds the control that takes a message. Each function answers that control, or null. The root may be null.
//
//     route_message_using_input_focus(run_command_message{ name, args }, root)
#pragma once

#include "ui/control/control.h"

// Offers the message along the root's focus chain, from the innermost control outwards: the whole first pass, then the
// main pass.
SP<control> route_message_using_input_focus(ui_message message, control* root);
// Offers the message in the first pass alone.
SP<control> pre_route_message_using_input_focus(ui_message message, control* root);
// Offers the message in the main pass alone.
SP<control> post_route_message_using_input_focus(ui_message message, control* root);

// Offers the message to all controls at a point of the root: the first pass from the root to the one in front, the main
// pass back. Those that are removed meanwhile are passed over.
SP<control> route_message_using_position(ui_message message, control* root, point position);

// Brings the layout up to date. Then appends the root and, from there down, the child in front at the point.
void find_controls_at_position(control* root, point position, std::vector<SP<control>>* out);
// The same with all children at the point, from back to front, but for those that a sibling covers there.
void find_controls_at_position_including_siblings(control* root, point position, std::vector<SP<control>>* out);
