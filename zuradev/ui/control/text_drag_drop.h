// Dragging selected text out of a text control, and dropping text into one, from this program or from another.
// Points are in window coordinates.
#pragma once

#include "px/event.h"
#include "px/geometry.h"
#include "ui/control/drag_handler.h"

class px_shared_data;
class TextBufferView;
class zuradev_text_control;

// On a letter of the selection, with the setting "drag_text".
bool can_drag_text_at(const zuradev_text_control& control, point position);

// For a press there. A motion further than a click may shake drags the selection, and anything else before that puts
// the caret at the press. A move within the document is one undo group.
SP<drag_handler> make_drag_drop_helper(zuradev_text_control& control, point press, px_button_t button);

// Not into a read-only document, into the view's selection, or into the text that is being dragged.
bool can_drop_at(const TextBufferView& view, int64_t position);
// What a drop there would do, of the actions on offer. Only between documents, and within one text, it moves the text.
unsigned choose_drop_action(const zuradev_text_control& target, point position, unsigned offered);

// Inserts the text and selects it. False, so that the source keeps its text, when nothing was inserted.
[[nodiscard]] bool drop_text(TextBufferView& view, int64_t position, px_shared_data* data);
