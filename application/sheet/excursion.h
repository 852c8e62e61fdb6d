#pragma once

#include "base/ref_counted.h"
#include "px/geometry.h"
#include "zuradev/ui/text/selection/selection_set.h"

class TextBufferView;

// Shows places of a document on trial: the undo history learns only of the one at which it ends.
class excursion
{
public:
    // It starts from the view's selection and scroll position.
    explicit excursion(SP<TextBufferView> view);
    ~excursion();

    const SP<TextBufferView>& view() const { return view_; }

    // Where the first selected region ended.
    int64_t starting_point() const;

    // Selects the place, and puts it in the middle. Folds that hide it are open until the next visit.
    void visit(SelectionRegion place);
    // Visits the place and ends the excursion there. One soft undo leads back to the start.
    void stay_at(SelectionRegion place);

    void go_back();

private:
    SelectionSet within_text(SelectionSet regions) const;
    void restore_selection_and_folds();

    const SP<TextBufferView> view_;
    const SelectionSet selection;
    const point translation;
    std::vector<SelectionRegion> opened; // the folds that the last visit has opened
};
