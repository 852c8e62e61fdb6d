// Questions about the selection, for the state of commands and the context of keys.
#pragma once

#include "zuradev/ui/text/editing/view_fwd.h"

// These four take a null view, and answer false for it.
bool hasSelection(const SP<TextBufferView>& view);
bool hasNonEmptySelectionRegion(const SP<TextBufferView>& view);
bool hasEmptySelectionRegion(const SP<TextBufferView>& view);
bool hasMultipleNonEmptySelectionRegions(const SP<TextBufferView>& view);

bool allSelectionsNonEmpty(const SP<TextBufferView>& view);
bool allSelectionsEmpty(const SP<TextBufferView>& view);
bool hasDuplicateSelectionRegions(const SP<TextBufferView>& view);
bool doesSelectionIncludeNewlines(const SP<TextBufferView>& view);

// About the characters beside the anchors. The last one also asks that nothing is selected.
bool noPrecedingCharacter(const SP<TextBufferView>& view, wchar_t c);
bool allPrecedingCharacter(const SP<TextBufferView>& view, wchar_t c);
bool noFollowingCharacter(const SP<TextBufferView>& view, wchar_t c);
bool allFollowingCharacter(const SP<TextBufferView>& view, wchar_t c);

// How much text of a selection is looked at.
enum class MatchType
{
    FromLineStart,
    Selection,
    ToLineEnd,
};
// Whether the pattern is found at every selection or, with invert, at none. A faulty one is logged, and gives false.
bool matchText(const SP<TextBufferView>& view, const std::wstring& pattern, MatchType type, bool invert);
