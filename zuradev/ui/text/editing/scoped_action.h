#pragma once

#include "base/ref_counted.h"
#include "base/substring.h"

class TextBuffer;

// Makes one undo group of all that happens to a document while it lives. Of nested ones the outermost counts.
class ScopedAction
{
public:
    // With leaveOpen a later action of the same command may continue the group; with keepIfEmpty the group is kept
    // although it changed nothing.
    [[nodiscard]] ScopedAction(const_substring command, const SP<TextBuffer>& buffer, bool leaveOpen = false,
                               bool keepIfEmpty = false);
    ScopedAction(ScopedAction&&) = delete;
    ~ScopedAction();

private:
    SP<TextBuffer> buffer;
    bool leaveOpen;
    bool keepIfEmpty;
};
