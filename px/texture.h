// Images in memory, named by a counted id; 0 names none. Main thread only.
#pragma once

#include "px/geometry.h"

class px_file_system;

using px_texture_callback = void (*)(unsigned id, void* context);

// Starts to read a PNG file and its "@2x" variant, and answers the id at once, with one reference for the caller. The
// callback, which may be null, runs when both reads are over; a file that is no usable image becomes a striped square.
// A path that has an id already gets the same one, and the callback runs at once, even before px_texture_loaded holds.
unsigned px_load_texture(const char* path, px_file_system* fs, px_texture_callback callback, void* context);
// Reads the files again under the same id. Does nothing for a path that has none.
void px_reload_texture(const char* path, px_file_system* fs, px_texture_callback callback, void* context);

// A texture of zeroed pixels to draw into, with one reference for the caller.
unsigned px_create_texture(int width, int height, bool has_alpha);

// The id is given out again after its last release. An id that is not in use is ignored, here and below.
void px_inc_ref_texture(unsigned id);
void px_release_texture(unsigned id);

// In pixels at scale 1.
vector2i px_texture_size(unsigned id);
// Empty for a texture that came from no file.
const char* px_texture_path(unsigned id);
bool px_texture_loaded(unsigned id);

// Writes the texture as a PNG file.
void px_save_texture(unsigned id, const char* path);
