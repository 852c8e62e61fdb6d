#pragma once

class texture_font;
struct px_font_t;

// The one texture font of a platform font. Both last until the program ends, whatever the caller does with its font.
texture_font* find_texture_font(px_font_t* font);
