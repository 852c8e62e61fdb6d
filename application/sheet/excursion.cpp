#include "application/sheet/excursion.h"

#include "zuradev/ui/text/buffer/text_buffer.h"
#include "zuradev/ui/text/editing/automatic_white_space.h"
#include "zuradev/ui/text/editing/scoped_action.h"
#include "zuradev/ui/text/editing/show_in_view.h"
#include "zuradev/ui/text/view/text_buffer_view.h"

excursion::excursion(SP<TextBufferView> view)
    : view_(std::move(view)), selection(view_->selectionSet()), translation(view_->translation())
{}

excursion::~excursion() = default;

int64_t excursion::starting_point() const
{
    return selection.empty() ? 0 : std::min(selection.front().end(), view_->buffer()->size());
}

// A plugin or a reload may have shortened the text meanwhile.
SelectionSet excursion::within_text(SelectionSet regions) const
{
    regions.clamp(0, view_->buffer()->size());
    return regions;
}

// Folding would move a selection out of these folds. The one at the start was not inside them.
void excursion::restore_selection_and_folds()
{
    view_->autoSelectionSet() = within_text(selection);
    view_->fold(std::exchange(opened, {}));
}

void excursion::visit(SelectionRegion place)
{
    restore_selection_and_folds();
    view_->autoSelectionSet() = within_text(SelectionSet(place));
    view_->unfold(place, &opened);
    translateViewToShowPointAtCenter(view_, view_->selectionSet().front().begin());
    view_->buffer()->notifySelectionModified();
}

void excursion::stay_at(SelectionRegion place)
{
    view_->autoSelectionSet() = within_text(selection);
    {
        const ScopedAction action("", view_->buffer());
        view_->mutableSelectionSet() = within_text(SelectionSet(place));
        trimAfterMotion(view_);
    }
    visit(view_->selectionSet().front());
}

void excursion::go_back()
{
    if (view_->selectionSet() == selection && view_->translation() == translation)
        return;
    restore_selection_and_folds();
    view_->setTranslation({ translation.x, std::min(translation.y, view_->maximumTranslation().y) }, false);
    view_->buffer()->notifySelectionModified();
}
