#include "zuradev/ui/text/buffer/text_buffer_selection.h"

#include "zuradev/ui/text/buffer/text_buffer.h"
#include "zuradev/ui/text/buffer/text_difference.h"

namespace
{

uint64_t lastSerialNumber = 0;

bool isBeyondUndo(const AuxSelections::value_type& named)
{
    return named.second.beyondUndo;
}

// The regions that reach the position, or lie behind it, begin here.
SelectionSet::const_iterator firstReaching(const SelectionSet& regions, int64_t position)
{
    return std::partition_point(regions.begin(), regions.end(), [&](SelectionRegion r) { return r.end() < position; });
}

bool meetsAny(SelectionRegion region, const SelectionSet& others)
{
    for (auto other = firstReaching(others, region.begin()); other != others.end() && other->begin() <= region.end();
         ++other)
        if (region.intersectsOrAdjacentIfEmpty(*other))
            return true;
    return false;
}

// All but an empty last field, which stays in front of what is inserted there.
SelectionSet fieldsAndMirrors(const TrackedRegionStack& fields, const TrackedPoints& points)
{
    SelectionSet places;
    for (size_t i = 0; i < fields.size(); ++i)
    {
        for (PointPair ends : fields[i].regions)
            if (const SelectionRegion field = points.region(ends); i + 1 < fields.size() || !field.empty())
                places.add(field);
        for (const DependentRegion& mirror : fields[i].mirrors)
            places.add(points.region(mirror.target));
    }
    return places;
}

// What only loses its neighbours stays as it is.
bool touchesAny(const TextChange& change, const SelectionSet& regions)
{
    const int64_t distance = change.fresh.empty() ? 1 : 0;
    const auto region = firstReaching(regions, change.old.a + distance);
    return region != regions.end() && region->begin() + distance <= change.old.b;
}

const DependentRegion* emptyMirrorAt(int64_t offset, const TrackedPoints& points, const TrackedRegionStack& fields)
{
    for (int id : points.idsAt(offset))
        if (const DependentRegion* mirror = fields.current().mirrorThatStartsAt(id);
            mirror && points.region(mirror->target).empty())
            return mirror;
    return nullptr;
}

// An empty mirror that gets text takes along the points behind it, which a position alone cannot tell from those
// before.
void adjustPoints(TrackedPoints& points, const TrackedRegionStack& fields, int64_t offset, int64_t delta,
                  bool mirrorUpdate)
{
    if (const DependentRegion* filled = mirrorUpdate && delta > 0 ? emptyMirrorAt(offset, points, fields) : nullptr)
        points.insertBefore(filled->target.second, delta);
    else
        points.adjust(offset, delta, mirrorUpdate);
}

} // namespace

TextBufferSelection::TextBufferSelection(SP<TextBuffer> buffer)
    : buffer_(std::move(buffer)), serialNumber_(++lastSerialNumber)
{}

TextBufferSelection::~TextBufferSelection()
{
    buffer_->removeSelection(this);
}

SelectionStack& TextBufferSelection::mutableSelectionStack()
{
    buffer_->sealUndoGroup();
    return stack;
}

TrackedPoints& TextBufferSelection::mutableTrackedPoints()
{
    buffer_->sealUndoGroup();
    return trackedPoints_;
}

TrackedRegionStack& TextBufferSelection::mutableTrackedRegionStack()
{
    buffer_->sealUndoGroup();
    return trackedRegions;
}

void TextBufferSelection::applyCurrentTrackedRegions()
{
    const TrackedRegionStack::FieldSet& fields = trackedRegions.current();
    mutableSelectionSet() = trackedPoints_.buildSelectionSet(fields.regions);

    buffer_->clearDependentText();
    for (const DependentRegion& mirror : fields.mirrors)
    {
        bool targetBefore = trackedPoints_.isBefore(mirror.target.first, mirror.source.first);
        buffer_->addDependentText(trackedPoints_.region(mirror.source), trackedPoints_.region(mirror.target),
                                  mirror.transform, targetBefore);
    }
}

void TextBufferSelection::checkForOutsideProtectedRegions()
{
    auto isInside = [this](SelectionRegion region) { return meetsAny(region, protectedRegions_); };
    if (!protectedRegions_.empty() && !std::ranges::all_of(selectionSet(), isInside))
        clearProtectedRegions();
}

void TextBufferSelection::clearProtectedRegions()
{
    buffer_->clearDependentText();
    mutableSelectionStack().clear();
    protectedRegions_.clear();
    trackedRegions.clear();
    trackedPoints_.clear();
}

const AuxSelection* TextBufferSelection::findAuxSelection(const_substring name) const
{
    auto found = auxSelections.find(buffer_->intern(name));
    return found == auxSelections.end() ? nullptr : &found->second;
}

AuxSelection& TextBufferSelection::auxSelection(const_substring name)
{
    return auxSelections[buffer_->intern(name)];
}

void TextBufferSelection::eraseAuxSelection(const_substring name)
{
    auxSelections.erase(buffer_->intern(name));
}

const SelectionSet& TextBufferSelection::visible_matches(SelectionRegion visible)
{
    return matches.in(buffer_->storage(), visible);
}

void TextBufferSelection::adjustSelectionRegions(int64_t offset, int64_t delta, bool mirrorUpdate)
{
    if (delta > 0)
        followInsertion(offset, delta, mirrorUpdate);
    else if (delta < 0)
        followErasure({ offset, offset - delta });
    adjustPoints(trackedPoints_, trackedRegions, offset, delta, mirrorUpdate);
    matches.textChanged();
}

void TextBufferSelection::leaveChangedSnippet(const std::vector<TextChange>& changes)
{
    const SelectionSet places = fieldsAndMirrors(trackedRegions, trackedPoints_);
    if (std::ranges::none_of(changes, [&](const TextChange& change) { return touchesAny(change, places); }))
        return;
    clearProtectedRegions();
    if (!selectionSet().empty())
        mutableSelectionSet() = SelectionSet(selectionSet().front());
}

void TextBufferSelection::reset()
{
    mutableSelectionSet() = SelectionSet({ 0, 0 });
    auxSelections.clear();
}

TextBufferSelection::SelectionState TextBufferSelection::state() const
{
    SelectionState state{ serialNumber_, stack, trackedPoints_, trackedRegions, protectedRegions_, {} };
    std::ranges::remove_copy_if(auxSelections, std::inserter(state.auxSelections, state.auxSelections.end()),
                                isBeyondUndo);
    return state;
}

void TextBufferSelection::restore(const SelectionState& state)
{
    mutableSelectionStack() = state.stack;
    trackedPoints_ = state.trackedPoints;
    trackedRegions = state.trackedRegions;
    protectedRegions_ = state.protectedRegions;

    std::erase_if(auxSelections, std::not_fn(isBeyondUndo));
    auxSelections.insert(state.auxSelections.begin(), state.auxSelections.end());
}

void TextBufferSelection::followInsertion(int64_t offset, int64_t count, bool mirrorUpdate)
{
    stack.charactersInserted(offset, count, mirrorUpdate);
    folds->regions.charactersInserted(offset, count, mirrorUpdate, true);
    for (auto& [name, aux] : auxSelections)
        aux.regions.charactersInserted(offset, count, aux.flags & AuxSelection::StayAtInsertPoint, false);

    // Those that touch the insertion take it in. They become one, since a search needs regions that do not overlap.
    std::optional<SelectionRegion> touched;
    for (auto region = firstReaching(protectedRegions_, offset);
         region != protectedRegions_.end() && region->begin() <= offset; ++region)
        touched = region->cover(touched.value_or(*region));
    protectedRegions_.charactersInserted(offset, count, true, true);
    if (touched)
        protectedRegions_.add({ touched->begin(), touched->end() + count });
}

void TextBufferSelection::followErasure(SelectionRegion erased)
{
    stack.charactersErased(erased);
    protectedRegions_.charactersErased(erased, true);
    for (auto& [name, aux] : auxSelections)
        aux.regions.charactersErased(erased, false);

    // A fold that was erased whole is left as a caret at the erasure.
    SelectionSet& folded = folds->regions;
    folded.charactersErased(erased, true);
    for (auto fold = firstReaching(folded, erased.a); fold != folded.end() && fold->begin() <= erased.a;)
        fold = fold->empty() ? folded.erase(fold) : std::next(fold);
}
