// The fonts of the interface. The flags are those of px_create_font, and the caller destroys the font.
#pragma once

#include "px/font.h"

px_font_t* get_system_font(uint32_t flags);
px_font_t* get_system_large_font(uint32_t flags);
px_font_t* get_system_title_font(uint32_t flags);
px_font_t* get_sized_system_font(float size, uint32_t flags);

px_font_t* get_system_monospace_font(uint32_t flags);
px_font_t* get_system_large_monospace_font(uint32_t flags);
