#include "zuradev/ui/text/editing/scoped_action.h"

#include "zuradev/ui/text/buffer/text_buffer.h"

ScopedAction::ScopedAction(const_substring command, const SP<TextBuffer>& buffer, bool leaveOpen, bool keepIfEmpty)
    : buffer(buffer), leaveOpen(leaveOpen), keepIfEmpty(keepIfEmpty)
{
    buffer->beginAction(command);
}

ScopedAction::~ScopedAction()
{
    buffer->endAction(leaveOpen, keepIfEmpty);
}
