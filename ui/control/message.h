// What a window asks of its controls and tells them. Each message is a record that the sender owns and that the control
// which takes it may fill in. Positions are in window coordinates.
#pragma once

#include "base/substring.h"
#include "px/cursor.h"

#include <cassert>

class control;
class drag_operation;
class px_input_client;
class px_shared_data;
class value;
struct context_match;
struct px_event_t;

enum class ui_message_type : uint32_t
{
    event,
    query_context,
    begin_prediction,
    commit_prediction,
    rollback_prediction,
    has_tool_tip,
    get_tool_tip,
    drag_enter,
    drag_update,
    drag_exit,
    drag_accept,
    sys_drag_query,
    sys_drag_enter,
    sys_drag_motion,
    sys_drag_exit,
    sys_drag_accept,
    mouse_enter,
    mouse_exit,
    run_command,
    calculate_cursor,
    get_input_client,
};

struct event_message
{
    static constexpr auto type = ui_message_type::event;
    const px_event_t* event;
};

struct query_context_message
{
    static constexpr auto type = ui_message_type::query_context;
    const context_match* condition;
};

// Taken by a control that has an enabled command of this name, and runs it.
struct run_command_message
{
    static constexpr auto type = ui_message_type::run_command;
    const_substring name;
    const value& args;
};

struct calculate_cursor_message
{
    static constexpr auto type = ui_message_type::calculate_cursor;
    point position;
    px_cursor_t cursor = px_cursor_arrow;
};

struct get_tool_tip_message
{
    static constexpr auto type = ui_message_type::get_tool_tip;
    control* tip = nullptr;
};

struct get_input_client_message
{
    static constexpr auto type = ui_message_type::get_input_client;
    px_input_client* client = nullptr;
};

template <ui_message_type Type>
struct plain_message
{
    static constexpr auto type = Type;
};

using begin_prediction_message = plain_message<ui_message_type::begin_prediction>;
using commit_prediction_message = plain_message<ui_message_type::commit_prediction>;
using rollback_prediction_message = plain_message<ui_message_type::rollback_prediction>;
using has_tool_tip_message = plain_message<ui_message_type::has_tool_tip>;
using mouse_enter_message = plain_message<ui_message_type::mouse_enter>;
using mouse_exit_message = plain_message<ui_message_type::mouse_exit>;

// A drag between the program's own controls.
template <ui_message_type Type>
struct drag_message
{
    static constexpr auto type = Type;
    point position;
    drag_operation* operation;
};

using drag_enter_message = drag_message<ui_message_type::drag_enter>;
using drag_update_message = drag_message<ui_message_type::drag_update>;
using drag_exit_message = drag_message<ui_message_type::drag_exit>;
using drag_accept_message = drag_message<ui_message_type::drag_accept>;

// A drag of the desktop.
template <ui_message_type Type>
struct sys_drag_message
{
    static constexpr auto type = Type;
    point position;
    px_shared_data* data;
    unsigned operations; // those on offer; after "enter" and "motion", the one that was chosen
};

using sys_drag_query_message = sys_drag_message<ui_message_type::sys_drag_query>;
using sys_drag_enter_message = sys_drag_message<ui_message_type::sys_drag_enter>;
using sys_drag_motion_message = sys_drag_message<ui_message_type::sys_drag_motion>;
using sys_drag_exit_message = sys_drag_message<ui_message_type::sys_drag_exit>;
using sys_drag_accept_message = sys_drag_message<ui_message_type::sys_drag_accept>;

// Borrows any of these records for the length of a call:  target->handle_message(mouse_enter_message{})
class ui_message
{
public:
    template <class Record, ui_message_type Type = std::remove_reference_t<Record>::type>
    ui_message(Record&& record) : type_(Type), record(&record)
    {}

    ui_message_type type() const { return type_; }

    template <class Record>
    Record& as() const
    {
        assert(type_ == Record::type);
        return *static_cast<Record*>(record);
    }

private:
    ui_message_type type_;
    void* record;
};
