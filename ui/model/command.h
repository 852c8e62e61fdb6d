// Everything that a user can trigger is a command, and everything that refers to one does so by a command string:
// the name alone, or the name, a blank and the arguments, as in  move {"by": "lines"}
#pragma once

#include "base/string_buffer.h"
#include "ui/settings/value.h"

// An action with a name. Every operation gets the arguments with which it would be run.
class command
{
public:
    virtual ~command() = default;

    // It never holds a blank.
    virtual const char* name() const = 0;
    // The caption in menus, which may be built in the buffer. By default it is made from the name.
    virtual const char* description(const value& args, string_buffer* buffer);

    virtual void run(const value& args) = 0;

    virtual bool is_enabled(const value& /*args*/) { return true; }
    // By default true, unless the argument "platform" names another platform.
    virtual bool is_visible(const value& args);
    virtual bool is_checked(const value& /*args*/) { return false; }
};

// Joins the name and the arguments. Null arguments are left out.
std::string make_command_string(const_substring name, const value& args);
// Replaces what the buffer held.
const_substring make_command_string(const_substring name, const value& args, string_buffer* out);

// The name points into the text, and *args is written only when there are arguments.
// False for the empty text, and for arguments that do not parse.
[[nodiscard]] bool parse_command(const_substring text, const_substring* name, value* args);

// Appends "Goto Line" for "goto_line", and answers all of the buffer as a C string.
const char* format_command_name(const_substring name, string_buffer* out);
