#pragma once

#include "ui/control/message.h"

class command;

// Receives routed messages, and turns each into a call of its own. True means taken: the message goes no further.
// Positions, also those in events, are in window coordinates.
class message_handler
{
public:
    virtual ~message_handler() = default;

    // All who are on a message's route see it in a first pass, before any of them gets it in the main one.
    virtual bool pre_handle_message(ui_message message);
    virtual bool handle_message(ui_message message);

    virtual bool pre_handle_event(const px_event_t*) { return false; }
    virtual bool handle_event(const px_event_t*) { return false; }

    // Whether the condition of a key binding holds.
    virtual bool query_context(const context_match*) { return false; }
    virtual command* find_command(const_substring /*name*/) { return nullptr; }
    virtual px_input_client* get_input_client() { return nullptr; }

    // Characters that may yet turn out to begin a key binding are typed at once, and then kept or taken back.
    virtual bool begin_prediction() { return false; }
    virtual bool commit_prediction() { return false; }
    virtual bool rollback_prediction() { return false; }

    virtual bool mouse_enter() { return false; }
    virtual bool mouse_exit() { return false; }
    virtual bool calculate_cursor(point, px_cursor_t*) { return false; }

    virtual bool has_tool_tip() { return false; }
    // Answers a control without a parent, usually a new one. The tool tip's window takes a reference.
    virtual control* get_tool_tip() { return nullptr; }

    // Drags between the program's own controls.
    virtual bool drag_enter(point, drag_operation*) { return false; }
    virtual bool drag_update(point, drag_operation*) { return false; }
    virtual bool drag_exit(drag_operation*) { return false; }
    virtual bool drag_accept(point, drag_operation*) { return false; }

    // Drags of the desktop. "enter" and "motion" choose one of the operations on offer (px/drag_and_drop.h), or none.
    virtual bool sys_drag_query(px_shared_data*, unsigned /*operations*/) { return false; }
    virtual unsigned sys_drag_enter(point, px_shared_data*, unsigned /*operations*/) { return 0; }
    virtual unsigned sys_drag_motion(point, px_shared_data*, unsigned /*operations*/) { return 0; }
    virtual void sys_drag_exit(px_shared_data*) {}
    virtual bool sys_drag_accept(point, px_shared_data*, unsigned /*operations*/) { return false; }
};
