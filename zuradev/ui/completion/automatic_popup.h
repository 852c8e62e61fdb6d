// What a typed character means for the completion popup.
#pragma once

#include "base/ref_counted.h"

#include <optional>

class TextBufferView;

// Whether the character ends the word that is being completed. A hyphen never does.
bool ends_completion(const SP<TextBufferView>& view, wchar_t typed);

// After how many milliseconds the popup is to open by itself, now that the character is in the text; or not at all.
std::optional<int> automatic_popup_delay(const SP<TextBufferView>& view, wchar_t typed);
