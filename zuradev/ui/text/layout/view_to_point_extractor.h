#pragma once

#include "zuradev/ui/text/layout/area_visitor.h"
#include "zuradev/ui/text/layout/token_word_wrapper.h"
#include "zuradev/ui/text/token/token_sequence.h"

// Keeps where the characters of a buffer stand, in their order, from a certain height down.
class TrackingTextRenderer : public NullTextRenderer
{
public:
    explicit TrackingTextRenderer(double top) : top(top) {}

    struct Piece
    {
        point at;
        double xEnd;
        zevur::usubstring text; // empty for a fold marker
        SelectionRegion characters;
    };

    void emit(point p, double xEnd, zevur::usubstring text);
    void recordFoldMarker(double x, double textTop, double width);

    // The walk's place, which its driver keeps current.
    const Token* currentToken = nullptr;
    int64_t tokenOffset = 0;
    const RegionCursor* folds = nullptr;

    std::vector<Piece> pieces;

private:
    bool continues(const Piece& piece, point p, zevur::usubstring text) const;

    const double top;
};

// Finds the offsets that are nearest to points, in a layout that is up to date. What stands around the last point stays
// laid out, so the points of many carets, from top to bottom, cost one walk over their text.
class OffsetFinder
{
public:
    // All points lie between the two y.
    OffsetFinder(const TokenSequence& text, unsigned layout, double top, double bottom);

    // As TokenStorage::viewToPoint.
    int64_t find(point p);

private:
    friend class ViewToPointExtractor;
    using Pieces = std::vector<TrackingTextRenderer::Piece>;

    struct LaidOut
    {
        const TokenBuffer* buffer;
        Pieces pieces;
    };

    const Pieces& layOut(const TokenBuffer& buffer, double y, int64_t offset);
    uint32_t passLinesAbove(const TokenBuffer& buffer, double y, int64_t offset);

    const TokenSequence& text;
    const unsigned layout;
    const double top, bottom;
    const float lineAdvance;
    std::vector<LaidOut> around, aroundLast; // this point and the one before
    TrackingTextRenderer renderer;
    TokenWordWrapper<TrackingTextRenderer> wrapper;
};

// Visits the buffers around a point. Of the boundaries between characters there, it keeps the nearest: first by the
// middle of the row, then by x. Of two equally near ones the later wins.
class ViewToPointExtractor : public CharacterAccumulatingVisitor<ViewToPointExtractor, AreaVisitor>
{
public:
    ViewToPointExtractor(OffsetFinder& finder, point p);

    bool takesUnread(const BufferSpan& span);
    void visitTokens(const TokenBuffer& buffer);

    // None for a point above or below the text.
    std::optional<int64_t> nearest() const { return best; }

private:
    static constexpr double nowhere = std::numeric_limits<double>::lowest();

    void offerPiece(const TrackingTextRenderer::Piece& piece);
    // The two ends of something that is not looked into.
    void offerEnds(double textTop, RowStretch stretch, SelectionRegion text);
    bool considerRow(double textTop);
    void offer(double x, int64_t offset);

    OffsetFinder& finder;
    const double targetX, targetY;
    std::optional<int64_t> best;
    double bestX = nowhere;
    double bestLineCentre = nowhere;
};
