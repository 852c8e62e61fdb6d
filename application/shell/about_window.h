#pragma once

class binding_map;
class theme;
class window;

// Shows the name and the version of the editor, and returns when the user has closed them. The parent may be null.
void show_about_window(window* parent, const theme* look, const binding_map* key_map);
