// The menu bar and pop-up menus. Their items carry command strings, which the menu delegate gives a meaning. Main
// thread only.
#pragma once

#include "px/geometry.h"
#include "px/key_sequence.h"

#include <string>
#include <vector>

class string_buffer;
struct px_window_t;

struct menu_item_t
{
    bool is_separator() const { return caption == "-"; }
    bool is_submenu() const { return !children.empty(); }

    std::string caption;
    std::string command;   // a name, perhaps with a blank and arguments
    std::string mnemonic;  // the letter of the caption that is underlined
    bool checkbox = false; // shows an empty box while it is not checked
    std::vector<menu_item_t> children;
};

// How an item is shown this time.
struct menu_state_t
{
    const char* caption = ""; // at first that of the item
    bool enabled = true;
    bool checked = false;
    bool visible = true;
    std::vector<key_match_t> keys; // only shown: the menus do not listen for them
};

// Gives the command strings their meaning. The window is that of the menu.
class px_menu_delegate
{
public:
    virtual ~px_menu_delegate() = default;

    // Asked for each item with a command whenever its menu is about to open. The caption may point into the buffer.
    virtual void update(const char* command, px_window_t* window, menu_state_t* state, string_buffer* caption) = 0;
    // An item was chosen, and the menu has gone.
    virtual void run(const char* command, px_window_t* window) = 0;
};

// The delegate is borrowed. Without one, menus are shown as they were given, and their items do nothing.
void px_set_menu_delegate(px_menu_delegate* delegate);
px_menu_delegate* px_get_menu_delegate();

// The root's children become the menus of every window, also of later ones, that is not secondary, modal, a pop-up or
// borderless. A menu that is open stays as it is.
void px_set_menu(menu_item_t root);

// A bar that hides comes out for a tap on Alt, for Alt with a mnemonic and for F10.
void px_set_auto_hide_menu(px_window_t* window, bool auto_hide);
bool px_get_auto_hide_menu(px_window_t* window);

// Shows the root's children at a point of the window, and returns when the menu has closed and the chosen command has
// run. Meanwhile the main queue runs, and the window may close.
void px_show_popup_menu(px_window_t* window, point position, menu_item_t root);

// Menu bars on this desktop do not flash for a command that ran by its keys.
inline void px_notify_command_executed(const char*) {}
