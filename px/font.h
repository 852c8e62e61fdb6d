// The system's fonts, shared between equal requests. They need no display. Main thread only.
#pragma once

#include <cstdint>

struct px_font_t;

// Other bits are kept, and tell fonts apart, but do nothing here.
constexpr uint32_t px_font_bold = 0x1;
constexpr uint32_t px_font_italic = 0x2;
constexpr uint32_t px_font_no_antialias = 0x4;
constexpr uint32_t px_font_gray_antialias = 0x8; // even where the desktop smooths by sub-pixels
constexpr uint32_t px_font_no_round = 0x40;      // fractional widths at small sizes too

// The size is in points, that is pixels at scale 1; 0 is the usual size. The name may be a list with commas: the first
// face that is installed is taken, or else a substitute. Every call needs its px_destroy_font.
px_font_t* px_create_font(const char* name, float size, uint32_t flags);
// Adds an owner, who then calls px_destroy_font too.
void px_inc_ref_font(px_font_t* font);
void px_destroy_font(px_font_t* font);
// True for every name, since there is always a substitute.
bool px_font_exists(const char* name);

// The width of a line of UTF-8 text. It is a whole number without anti-aliasing and, unless px_font_no_round is set, up
// to 16 points: small text is sharpest on whole pixels.
float px_measure_string(px_font_t* font, const char* text);
float px_font_line_height(px_font_t* font);
uint32_t px_font_attributes(px_font_t* font);

// An accent, a vowel sign or a variation selector, which takes no room of its own beside the character before it.
bool px_is_combining_mark(char32_t c);
