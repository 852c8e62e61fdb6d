// What a window hears. Positions are in points from the top left of its content; modifiers are those of px/keys.h.
#pragma once

#include "px/keys.h"

#include <iosfwd>

struct px_window_t;

enum class px_event_type : uint32_t
{
    key,
    character,
    mouse_button,
    mouse_motion,
    mouse_left, // the pointer has left the window
    scroll,
    drag_cancelled,
    resize,
    window_close,
    file_dropped,
    command,
    focus_gained,
    focus_lost,
    get_selection,
    set_selection,
    full_screen_enter,
    full_screen_exit,
};

struct px_key_event_t
{
    bool pressed = false; // false also when only the modifiers changed
    uint32_t key = 0;     // 0 when only the modifiers changed
    uint32_t modifiers = 0;
    // The character that the keys write together, where that is a sign: many layouts have it only with Shift or AltGr.
    uint32_t sign = 0;
};

struct px_character_event_t
{
    uint32_t code_point = 0;
};

enum class px_button_action_t : int32_t
{
    released,
    single_click,
    double_click,
    triple_click,
};

struct px_mouse_button_event_t
{
    double x = 0, y = 0;
    px_button_t button = px_button_t::none;
    px_button_action_t action = px_button_action_t::released;
    uint32_t modifiers = 0;
};

struct px_mouse_motion_event_t
{
    double x = 0, y = 0;
    double dx = 0, dy = 0;                 // since the last position
    double velocity_x = 0, velocity_y = 0; // points per second
    uint32_t modifiers = 0;
};

enum class px_scroll_phase : uint32_t
{
    none,
    began,
    stationary,
    changed,
    ended,
    cancelled,
};

// Positive deltas scroll towards the end. A wheel fills the line and step deltas, a touchpad the pixel deltas.
struct px_scroll_event_t
{
    double x = 0, y = 0;
    float line_dx = 0, line_dy = 0;
    float pixel_dx = 0, pixel_dy = 0;
    float step_dx = 0, step_dy = 0;
    float page_dx = 0, page_dy = 0;
    uint32_t modifiers = 0;
    px_scroll_phase phase = px_scroll_phase::none;
    bool no_animation = false;
};

struct px_window_close_event_t
{
    bool destroyed = false; // by another program, so that nobody here has agreed to it
};

struct px_file_dropped_event_t
{
    double x = 0, y = 0;
    const char* path = nullptr;
};

// The member that is named after the type is filled in, and the others are zero. Texts last only during the call.
struct px_event_t
{
    px_event_type type = px_event_type::key;
    px_window_t* window = nullptr;

    px_key_event_t key;
    px_character_event_t character;
    px_mouse_button_event_t mouse_button;
    px_mouse_motion_event_t mouse_motion;
    px_scroll_event_t scroll;
    px_window_close_event_t window_close;
    px_file_dropped_event_t file_dropped;
    const char* command = nullptr;
};

std::ostream& operator<<(std::ostream& out, const px_event_t& event);
std::ostream& operator<<(std::ostream& out, px_button_action_t action);
