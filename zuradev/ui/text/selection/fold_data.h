#pragma once

#include "base/ref_counted.h"
#include "zuradev/ui/text/selection/selection_set.h"

// The folded regions of a view, shared with its layout. Folding replaces the object; an edit moves the regions in it.
class FoldData : public ref_counted
{
public:
    SelectionSet regions;
};
