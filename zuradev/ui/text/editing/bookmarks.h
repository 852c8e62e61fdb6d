// Bookmarks: named sets of regions in a view, which follow edits and are kept in the session.
#pragma once

#include "zuradev/ui/text/editing/view_fwd.h"

// Makes the set when there is none of that name.
SelectionSet& getBookmarks(const SP<TextBufferView>& view, const std::string& name);

// Removes those that a selection meets; a selection that meets none becomes one.
void toggleBookmark(const SP<TextBufferView>& view, const std::string& name);
void clearBookmarks(const SP<TextBufferView>& view, const std::string& name);

bool hasBookmark(const SP<TextBufferView>& view, const std::string& name, int index);
// Such as "Line 12"; empty when there is no such bookmark.
std::string bookmarkDesc(const SP<TextBufferView>& view, const std::string& name, int index);

void gotoBookmark(const SP<TextBufferView>& view, const std::string& name, int index);
void nextBookmark(const SP<TextBufferView>& view, const std::string& name);
void prevBookmark(const SP<TextBufferView>& view, const std::string& name);
void selectAllBookmarks(const SP<TextBufferView>& view, const std::string& name);
