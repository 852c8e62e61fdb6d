#include "zuradev/ui/control/fold_button_control.h"

#include "ui/control/meta_class.h"
#include "zuradev/ui/text/buffer/text_buffer.h"
#include "zuradev/ui/text/editing/hard_lines.h"
#include "zuradev/ui/text/editing/indentation.h"
#include "zuradev/ui/text/render/fold_candidates.h"
#include "zuradev/ui/text/view/text_buffer_view.h"

fold_button_control::fold_button_control(SP<TextBufferView> view)
{
    set_on_click([this, view = std::move(view)] { on_click(view); });
}

const meta_class* fold_button_control::class_get_class()
{
    static const meta_class meta("fold_button_control", create_property_map(), button_control::class_get_class());
    return &meta;
}

void fold_button_control::stand_for(const FoldCandidate& candidate)
{
    fold_point = candidate.position;
    set_state(this, state_expanded, !candidate.folded, true);
}

void fold_button_control::on_click(const SP<TextBufferView>& view) const
{
    if (!(state_flags() & state_expanded))
    {
        view->unfold(expandPointToHardLineIncludingNewline(view, fold_point));
        return;
    }

    // The fold takes the line feed before the block and leaves the one behind it, so its marker ends the line above.
    if (const SelectionRegion block = expandToIndentation(view, fold_point); !block.empty())
        view->fold(SelectionRegion(block.a - 1, block.b - (view->buffer()->character(block.b - 1) == '\n')));
}
