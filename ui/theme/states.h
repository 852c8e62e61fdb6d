// The state bits of a control that theme rules can name. Each has its word in theme files: "hover", "file_dark", ...
#pragma once

#include "px/color.h"

#include <cstdint>

class control;

constexpr uint64_t state_hover = 0x1;
constexpr uint64_t state_pressed = 0x2;
constexpr uint64_t state_clicked = 0x4;
constexpr uint64_t state_selected = 0x8;
constexpr uint64_t state_expanded = 0x10;
constexpr uint64_t state_horizontal = 0x20;
constexpr uint64_t state_left = 0x40; // the first of a row of buttons
constexpr uint64_t state_right = 0x80;
constexpr uint64_t state_dark = 0x100; // a scroll bar over dark content
constexpr uint64_t state_dirty = 0x200;
constexpr uint64_t state_file_dark = 0x400;
constexpr uint64_t state_file_medium_dark = 0x800;
constexpr uint64_t state_file_medium = 0x1000;
constexpr uint64_t state_file_light = 0x2000;
constexpr uint64_t state_expandable = 0x4000;

// Adds the bits when `on` holds, and removes them otherwise.
void set_state(control* c, uint64_t bits, bool on, bool animate);

// Sets that one of the four file states which fits the colour's brightness.
void update_color_attributes(control* c, fcolor shade);
