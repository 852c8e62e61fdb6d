// The named places of a document, such as its functions and types.
#pragma once

#include "base/ref_counted.h"
#include "zuradev/ui/text/selection/selection_region.h"

#include <string>
#include <vector>

class TextBufferView;

// In text order: what the language metadata marks with "showInSymbolList", each with its name in UTF-8 after the
// "symbolTransformation" of the same file. It lexes the whole document.
std::vector<std::pair<SelectionRegion, std::string>> get_symbols(const SP<TextBufferView>& view);
