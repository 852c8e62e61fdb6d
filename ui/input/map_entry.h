// What the entries of key maps, mouse maps and menus have in common.
#pragma once

#include "ui/settings/value.h"

#include <span>

// The command string made of two members. Arguments that are there are written even when they are null. Empty when the
// name is missing, empty or no string.
std::string command_of_entry(const value& entry, const char* name_key = "command", const char* args_key = "args");

void log_broken_binding(const value& entry);

struct modifier_word
{
    const char* word;
    uint32_t bit;
};

// "ctrl", "shift" and the other words for modifier keys.
std::span<const modifier_word> modifier_words();
