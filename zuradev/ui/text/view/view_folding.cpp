// Folding and unfolding: each makes a new set of folds, and lays out the views that show it. No selection ends inside a
// fold: what folds moves the selection out, and what selects text inside a fold opens it (openFoldsAround).
#include "zuradev/ui/text/buffer/text_buffer.h"
#include "zuradev/ui/text/render/token_renderer.h"
#include "zuradev/ui/text/view/text_buffer_view.h"

namespace
{

bool applyIfChanged(TextBufferView& view, SelectionSet regions)
{
    if (regions == view.foldedRegions())
        return false;
    auto folds = make_sp<FoldData>();
    folds->regions = std::move(regions);
    view.applyFoldData(std::move(folds));
    return true;
}

void removeIntersecting(SelectionSet& folds, SelectionRegion region, std::vector<SelectionRegion>* removed)
{
    auto fold = std::partition_point(folds.begin(), folds.end(), [&](auto f) { return f.end() <= region.begin(); });
    for (; fold != folds.end() && fold->intersects(region); fold = folds.erase(fold))
        if (removed)
            removed->push_back(*fold);
}

// The part of the region that stays in sight, or the caret before the fold that hides all of it.
SelectionRegion inSight(const SelectionSet& folds, SelectionRegion region)
{
    const auto foldOver = [&](int64_t pos) {
        const auto fold =
            std::partition_point(folds.begin(), folds.end(), [pos](SelectionRegion f) { return f.end() <= pos; });
        return fold != folds.end() && fold->begin() < pos ? *fold : SelectionRegion(pos, pos);
    };
    const int64_t to = foldOver(region.end()).begin();
    const int64_t from = std::min(foldOver(region.begin()).end(), to);
    return region.withRange(from, to);
}

// The regions are in order and do not overlap, so the first that reaches into the fold tells.
bool hidesAnEnd(SelectionRegion fold, const SelectionSet& regions)
{
    const auto region = std::partition_point(regions.begin(), regions.end(),
                                             [&](SelectionRegion r) { return r.end() <= fold.begin(); });
    return region != regions.end() && region->begin() < fold.end() &&
           (region->begin() > fold.begin() || region->end() < fold.end());
}

// An edit at a place inside a fold would not be seen.
void moveSelectionOutOfFolds(TextBufferView& view)
{
    SelectionSet outside;
    for (const SelectionRegion region : view.selectionSet())
        outside.add(inSight(view.foldedRegions(), region));
    if (outside == view.selectionSet())
        return;
    const SP<TextBuffer>& buffer = view.buffer();
    buffer->beginAction("");
    view.mutableSelectionSet() = std::move(outside);
    buffer->endAction(false, false);
}

} // namespace

const SP<FoldData>& TextBufferView::get_fold_data() const
{
    return selection_->folds;
}

bool TextBufferView::fold(const std::vector<SelectionRegion>& regions)
{
    SelectionSet folds = foldedRegions();
    for (SelectionRegion region : regions)
        if (SelectionRegion within = region.intersection({ 0, buffer_->size() }); !within.empty())
            folds.add(within);
    if (!applyIfChanged(*this, std::move(folds)))
        return false;
    moveSelectionOutOfFolds(*this);
    return true;
}

bool TextBufferView::unfold(SelectionRegion region, std::vector<SelectionRegion>* removed)
{
    return unfold(std::vector{ region }, removed);
}

bool TextBufferView::unfold(const std::vector<SelectionRegion>& regions, std::vector<SelectionRegion>* removed)
{
    SelectionSet folds = foldedRegions();
    for (SelectionRegion region : regions)
        removeIntersecting(folds, region, removed);
    return applyIfChanged(*this, std::move(folds));
}

void TextBufferView::openFoldsAround(const SelectionSet& regions)
{
    std::vector<SelectionRegion> hiding;
    for (const SelectionRegion fold : foldedRegions())
        if (hidesAnEnd(fold, regions))
            hiding.push_back(fold);
    unfold(hiding);
}

// All views let go of the old layout before a listener can ask about the new one, which then takes over its nodes.
void TextBufferView::applyFoldData(SP<FoldData> folds)
{
    selection_->folds = std::move(folds);
    std::vector<SP<TextBufferView>> sharing;
    for (TextBufferView* view : buffer_->views())
        if (view->selection_ == selection_)
            sharing.emplace_back(view)->layoutChanged();
    for (const SP<TextBufferView>& view : sharing)
        view->foldsChanged.call();
}

void TextBufferView::extractFoldCandidateLocations(std::vector<FoldCandidate>* out) const
{
    const interval2d area = viewArea();
    const size_t before = out->size();
    layout_->extractFoldCandidateLocations(area, out);
    for (FoldCandidate& candidate : std::span(*out).subspan(before))
        candidate.y += area.y0;
}
