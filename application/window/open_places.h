#pragma once

class edit_window;
struct search_spec;

// Copies into a search what only the main thread may look at: the names of the window's documents and of its folders'
// files, as far as the search's places ask for them, and the texts that no file holds.
void add_open_places(const edit_window& window, search_spec* spec);
