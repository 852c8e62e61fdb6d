// Regions as plugins see them: a SelectionRegion crosses as a Region of its own, a view's selection as a RegionSet.
#pragma once

#include "application/plugins/python_object.h"
#include "base/ref_counted.h"
#include "zuradev/ui/text/selection/selection_set.h"

class TextBufferView;

// The live selection of a view, which it keeps alive.
class RegionSet final : public ref_counted
{
public:
    explicit RegionSet(SP<TextBufferView> view);
    ~RegionSet() override;

    // Not to be kept: any command may give the view another set.
    const SelectionSet& regions() const;

    const SP<TextBufferView> view;
};

bp::list selectionSetToList(const SelectionSet& set);
// An element that is no Region raises a TypeError.
std::vector<SelectionRegion> regions_of(const bp::list& list);

// "(3, 5)" and "[(0, 0), (3, 5)]"
std::wstring selectionRegionToString(SelectionRegion region);
std::wstring selectionSetToString(const SelectionSet& set);

// A plugin's region may lie anywhere, but the editor counts on those that it keeps to lie in the text.
SelectionRegion clamped_to_text(const TextBufferView& view, SelectionRegion region);
