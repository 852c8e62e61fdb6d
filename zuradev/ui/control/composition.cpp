#include "zuradev/ui/control/composition.h"

#include "zuradev/ui/text/buffer/text_buffer.h"
#include "zuradev/ui/text/editing/deleting.h"
#include "zuradev/ui/text/editing/scoped_action.h"
#include "zuradev/ui/text/editing/show_in_view.h"
#include "zuradev/ui/text/editing/typing.h"
#include "zuradev/ui/text/view/text_buffer_view.h"

namespace
{

constexpr char marked_key[] = "input_client";

void select_within_each(SelectionSet& regions, SelectionRegion part)
{
    for (size_t i = 0; i < regions.size(); i++)
    {
        const SelectionRegion whole = regions[i];
        const auto place = [&](int64_t offset) { return whole.begin() + std::clamp<int64_t>(offset, 0, whole.size()); };
        regions.unsafeAssign(i, { place(part.a), place(part.b) });
    }
}

} // namespace

const SelectionSet* marked_regions(const SP<TextBufferView>& view)
{
    const AuxSelection* marked = view->selection()->findAuxSelection(marked_key);
    return marked ? &marked->regions : nullptr;
}

void compose(const SP<TextBufferView>& view, zevur::usubstring text, SelectionRegion selected)
{
    if (text.empty())
        return discard_composition(view);

    const ScopedAction action("", view->buffer());
    SelectionSet& selection = view->mutableSelectionSet();
    if (const SelectionSet* marked = marked_regions(view))
        selection = *marked;
    for (size_t left = selection.size(); left > 0; left = std::min(left - 1, selection.size()))
        replaceCharacters(view, selection[left - 1], text);

    view->selection()->auxSelection(marked_key) = {
        .regions = selection,
        .scope = view->buffer()->intern(""), // regions without any are not drawn
        .flags = AuxSelection::DrawOutlined | AuxSelection::UseHighlightStyle,
        .beyondUndo = true,
    };
    select_within_each(selection, selected);
    translateViewToShowSelection(view, false);
}

void discard_composition(const SP<TextBufferView>& view)
{
    const SelectionSet* marked = marked_regions(view);
    if (!marked)
        return;

    const ScopedAction action("", view->buffer());
    view->mutableSelectionSet() = *marked;
    view->selection()->eraseAuxSelection(marked_key);
    deleteCharacters(view);
}
