#pragma once

class Canvas;
class settings;
class UnicodeFont;

// The font of "font_face", "font_size" and "font_options", with further FontStyle flags. The canvas owns it.
UnicodeFont* loadFontOfSettings(Canvas& canvas, const settings& options, unsigned variant);
