#pragma once

#include "zuradev/ui/text/layout/layout_info.h"
#include "zuradev/ui/text/token/token_storage.h"

// A text as one or more views place it, and the questions about its geometry. Making one costs nothing: the first
// question lays the text out, and later ones what was edited since. It must go before its storage does.
class TextLayout : public ref_counted
{
public:
    TextLayout(TokenStorage& storage, LayoutInfo info) : storage_(storage), info_(std::move(info)) {}

    // Has a new layout take over what still holds of an old one, if nobody else holds that by the first question.
    void succeed(SP<TextLayout> old);

    TokenStorage& storage() const { return storage_; }
    const LayoutInfo& info() const { return info_; }

    point viewExtents();

    // Whole token buffers, from one row above the area to its bottom; (0, 0) when it shows none.
    SelectionRegion visibleRegion(const interval2d& area);

    // As TokenStorage::pointToView, on whole pixels.
    point pointToView(int64_t offset, double xpos = SelectionRegion::noXpos);
    // The points of the carets of many regions, in one walk when these are in the order of the text.
    std::vector<point> caretsToView(const std::vector<SelectionRegion>& regions);
    int64_t viewToPoint(const point& p);
    // The offsets at many points, in one walk when these come from top to bottom.
    std::vector<int64_t> viewToPoints(const std::vector<point>& points);

    // For a walk over the tree: lexes up to the offset, brings the layout up to date and answers its id.
    unsigned prepare(int64_t lexingBound);

private:
    unsigned ensureLayoutHandle();

    TokenStorage& storage_;
    const LayoutInfo info_;
    LayoutHandle layoutHandle;
    SP<TextLayout> predecessor; // has a handle; null once this one has
};
