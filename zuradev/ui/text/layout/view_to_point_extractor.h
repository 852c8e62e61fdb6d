#pragma once

#include "zuradev/ui/text/layout/area_visitor.h"
#include "zuradev/ui/text/layout/token_word_wrapper.h"

// Of the boundaries between characters that it is shown, in text order, keeps the nearest to a point: first by the
// middle of the row, then by x. Of two equally near ones the later wins.
class TrackingTextRenderer : public NullTextRenderer
{
public:
    TrackingTextRenderer(const FontLayoutInfo& fontLayout, point target);

    void emit(point p, double xEnd, zevur::usubstring text);
    void recordFoldMarker(double x, double textTop, double width);

    // The two ends of something that is not looked into.
    void offerEnds(double textTop, RowStretch stretch, SelectionRegion text);

    // The walk's place, which its driver keeps current.
    const Token* currentToken = nullptr;
    int64_t tokenOffset = 0;
    const RegionCursor* folds = nullptr;

    std::optional<int64_t> best;

private:
    static constexpr double nowhere = std::numeric_limits<double>::lowest();

    bool considerRow(double textTop);
    void offer(double x, int64_t offset);

    const FontLayoutInfo& fontLayout;
    const float lineAdvance;
    const double targetX, targetY;
    double bestX = nowhere;
    double bestLineCentre = nowhere;
};

// Visits the buffers around a point for the offset that is nearest to it.
class ViewToPointExtractor : public CharacterAccumulatingVisitor<ViewToPointExtractor, AreaVisitor>
{
public:
    ViewToPointExtractor(const LayoutTracker& tracker, unsigned layout, point p);

    bool takesUnread(const BufferSpan& span);
    void visitTokens(const TokenBuffer& buffer);

    // None for a point above or below the text.
    std::optional<int64_t> nearest() const { return renderer.best; }

private:
    uint32_t passLinesAbove(const TokenBuffer& buffer);

    TrackingTextRenderer renderer;
    TokenWordWrapper<TrackingTextRenderer> wrapper;
};
