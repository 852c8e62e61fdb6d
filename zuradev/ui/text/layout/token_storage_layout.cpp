// The layouts of a token storage, and the questions about them.
#include "base/thread.h"
#include "zuradev/ui/text/layout/layout_ahead.h"
#include "zuradev/ui/text/layout/place_finder.h"
#include "zuradev/ui/text/layout/view_to_point_extractor.h"
#include "zuradev/ui/text/token/token_storage.h"

#include <thread>

namespace
{

constexpr int64_t mostThreads = 8;

// Laying out fewer takes no longer than to start the threads.
constexpr size_t fewestNodesForThreads = 250;

// It takes as long to lay a node out as to measure so many tokens.
constexpr size_t measuredPerNode = 64;

bool everything(const LayoutExtents&, SelectionRegion)
{
    return true;
}

// Whether the two place all text alike that neither wraps nor is folded.
bool sharesNodes(const LayoutInfo& a, const LayoutInfo& b)
{
    return a.fontLayout == b.fontLayout && a.indentSubsequentLines == b.indentSubsequentLines;
}

} // namespace

void TokenStorage::updateLayout()
{
    // Where a very long line goes on depends on all that stands before.
    const size_t nodes = size_t(buffers.root()->countDirtyNodes());
    if (nodes >= fewestNodesForThreads && nodes <= countNewlines() && nodes * measuredPerNode >= tokenTable_->size())
        layOutStretches();
    buffers.root()->updateLayout();
}

// All that the threads would otherwise work out, each for itself, and write into what they share.
void TokenStorage::measureTokens()
{
    tokenTable_->forEach([&](const Token& token) {
        for (const LayoutInfo& info : layouts)
        {
            if (info.fontLayout.font != widthFont())
                info.fontLayout.font->stringWidth(token.text());
            else if (token.width == Token::unmeasured)
                token.calculateWidth(widthFont());
            if (info.wrapWidth != LayoutInfo::noWrapping)
                token.isSourceCode();
        }
    });
}

void TokenStorage::layOutStretches()
{
    measureTokens();
    const int64_t wanted = std::clamp<int64_t>(std::thread::hardware_concurrency(), 1, mostThreads);
    std::vector<TokenBuffer*> seams = { buffers.first() };
    for (int64_t i = 1; i < wanted; ++i)
        if (TokenBuffer* node = find(size() / wanted * i).buffer; node != seams.back())
            seams.push_back(node);
    seams.push_back(nullptr);

    std::vector<thread> threads(seams.size() - 2);
    for (size_t i = 0; i < threads.size(); ++i)
    {
        const auto work = [from = seams[i], to = seams[i + 1]] { from->layOutStretch(to); };
        if (threads[i].run(work) != 0)
            work();
    }
    seams[threads.size()]->layOutStretch(nullptr);
    for (thread& worker : threads)
        worker.join();
    buffers.first()->joinStretches();
}

LayoutHandle TokenStorage::addLayout(const LayoutInfo& info)
{
    if (layoutAhead)
        return takeLayoutAhead(info);

    const auto model = std::ranges::find_if(layouts, [&](const LayoutInfo& other) { return sharesNodes(other, info); });
    if (model != layouts.end())
    {
        const size_t modelId = size_t(model - layouts.begin());
        LayoutHandle copy = registerLayout(*model);
        for (TokenBuffer* node = buffers.first(); node; node = node->next)
            node->layouts.push_back(node->layouts[modelId]);
        changeLayout(copy.id(), info);
        return copy;
    }

    LayoutHandle handle = registerLayout(info);
    offerWidthFont(info.fontLayout.font);
    for (TokenBuffer* node = buffers.first(); node; node = node->next)
        node->layouts.emplace_back();
    buffers.root()->invalidateLayout(handle.id(), everything);
    return handle;
}

void TokenStorage::layOutAhead(LayoutInfo info)
{
    if (layoutAhead)
        return;
    auto font = std::make_unique<BorrowedFont>(info.fontLayout.font);
    info.fontLayout.font = font.get();
    info.folds = make_sp<FoldData>(); // the view's are the main thread's
    LayoutHandle handle = addLayout(info);
    layoutAhead.reset(new LayoutAhead{ std::move(font), std::move(handle) });
}

// For the thread that has loaded the text.
void TokenStorage::makeLayoutAhead()
{
    if (!layoutAhead)
        return;
    tokenTable_->forEach([&](const Token& token) { layoutAhead->font->expect(token.text()); });
    updateLayout();
}

LayoutHandle TokenStorage::takeLayoutAhead(const LayoutInfo& info)
{
    const std::unique_ptr<LayoutAhead> made = std::move(layoutAhead);
    returnFont(made->font.get(), made->font->original);
    changeLayout(made->handle.id(), info);
    return std::move(made->handle);
}

void TokenStorage::changeLayout(unsigned id, const LayoutInfo& info)
{
    ++nodeRevision_;
    const LayoutInfo old = std::exchange(layouts[id], info);
    offerWidthFont(info.fontLayout.font);
    if (!sharesNodes(info, old))
        return buffers.root()->invalidateLayout(id, everything);

    if (info.wrapWidth != old.wrapWidth)
        buffers.root()->invalidateLayout(id, [&](const LayoutExtents& extents, SelectionRegion) {
            return extents.wrapped || extents.width >= info.wrapWidth;
        });

    // The old folds stopped following edits when they were replaced, so only the nodes know where those were.
    if (info.folds != old.folds)
        buffers.root()->invalidateLayout(id, [&](const LayoutExtents& extents, SelectionRegion text) {
            return extents.folded || RegionCursor(info.folds->regions, text.a).touches(text.b);
        });
}

void TokenStorage::removeLayout(unsigned id)
{
    unregisterLayout(id);
    for (TokenBuffer* node = buffers.first(); node; node = node->next)
    {
        node->layouts.erase(node->layouts.begin() + id);
        node->layouts.shrink_to_fit();
    }
}

point TokenStorage::layoutExtents(unsigned id)
{
    updateLayout();
    const LayoutExtents extents = buffers.root()->layouts[id].total();
    return { extents.width, extents.height + layouts[id].fontLayout.lineAdvance() };
}

point TokenStorage::pointToView(unsigned id, int64_t offset, double xpos)
{
    offset = clamped(offset);
    if (dependsOnScopes(layouts[id]))
        updateLexerState(offset + 1);
    updateLayout();
    return PlaceFinder(*this, id).find(offset, xpos);
}

int64_t TokenStorage::viewToPoint(unsigned id, const point& p)
{
    updateLayout();
    return OffsetFinder(*this, id, p.y, p.y).find(p);
}
