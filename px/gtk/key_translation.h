// Translates the keys and modifiers of GDK into those of px/keys.h.
#pragma once

#include "px/event.h"

#include <gdk/gdk.h>

// Shift, Control, Alt and Super. AltGr and the locks only choose characters, and have no bit.
uint32_t translate_modifiers(unsigned state);

// A modifier key by itself comes out as key 0, not pressed, with the modifiers that hold from now on.
px_key_event_t translate_key(const GdkEventKey& event);

// Whether the key types nothing, since it is held with Control, Alt or Super or is a function key.
bool is_shortcut(const GdkEventKey& event);
