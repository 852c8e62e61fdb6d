// Dragging selected text out of a text control, and dropping text into one, from this program or from another.
// Points are in window coordinates.
#pragma once

#include "px/event.h"
#include "px/geometry.h"
#include "ui/control/drag_handler.h"

class px_shared_data;
class TextBufferView;
class zuradev_text_control;

// Over selected text, with the setting "drag_text".
bool can_drag_text_at(const zuradev_text_control& control, point position);

// For a press there. The first motion drags the selection, and a release before that puts the caret at the press.
// A move within the document is one undo group.
SP<drag_handler> make_drag_drop_helper(zuradev_text_control& control, point press, px_button_t button);

// Not into a read-only document, into the view's selection, or into the text that is being dragged.
bool can_drop_at(const TextBufferView& view, int64_t position);

// Inserts the text and selects it. False, so that the source keeps its text, when nothing was inserted.
[[nodiscard]] bool drop_text(TextBufferView& view, int64_t position, px_shared_data* data);
