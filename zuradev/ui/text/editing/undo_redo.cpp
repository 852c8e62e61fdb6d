#include "zuradev/ui/text/editing/undo_redo.h"

#include "zuradev/ui/text/buffer/text_buffer.h"
#include "zuradev/ui/text/editing/show_in_view.h"
#include "zuradev/ui/text/view/text_buffer_view.h"

namespace
{

void stepIf(const SP<TextBufferView>& view, bool (TextBuffer::*possible)() const, void (TextBuffer::*step)())
{
    if (!std::invoke(possible, *view->buffer()))
        return;
    std::invoke(step, *view->buffer());
    translateViewToShowSelection(view, true);
}

} // namespace

void undo(const SP<TextBufferView>& view)
{
    stepIf(view, &TextBuffer::canUndo, &TextBuffer::undo);
}

void redo(const SP<TextBufferView>& view)
{
    stepIf(view, &TextBuffer::canRedo, &TextBuffer::redo);
}

void softUndo(const SP<TextBufferView>& view)
{
    stepIf(view, &TextBuffer::canSoftUndo, &TextBuffer::softUndo);
}

void softRedo(const SP<TextBufferView>& view)
{
    stepIf(view, &TextBuffer::canSoftRedo, &TextBuffer::softRedo);
}
