#include "zuradev/ui/text/token/layout_tracker.h"

#include "zuradev/ui/text/style/styler_manager.h"
#include "zuradev/ui/text/syntax/new_syntax.h"

LayoutTracker::LayoutTracker()
    : syntax_(NewSyntaxManager::instance()->defaultSyntax()), styler_(StylerManager::instance()->defaultStyler())
{}

LayoutTracker::~LayoutTracker() = default;

LayoutHandle LayoutTracker::registerLayout(const LayoutInfo& info)
{
    ++nodeRevision_;
    layoutIds.push_back(layoutCount());
    layouts.push_back(info);
    return { this, &layoutIds.back() };
}

void LayoutTracker::unregisterLayout(unsigned id)
{
    ++nodeRevision_;
    layouts.erase(layouts.begin() + id);
    for (auto later = layoutIds.erase(std::next(layoutIds.begin(), id)); later != layoutIds.end(); ++later)
        --*later;
}

void LayoutTracker::offerWidthFont(const UnicodeFont* font)
{
    if (std::ranges::any_of(layouts, [&](const LayoutInfo& info) { return info.fontLayout.font == widthFont_; }))
        return;
    if (std::exchange(widthFont_, font))
        tokenTable_->forEach([](Token& token) { token.width = Token::unmeasured; });
}

void LayoutTracker::returnFont(const UnicodeFont* borrowed, UnicodeFont* original)
{
    for (LayoutInfo& info : layouts)
        if (info.fontLayout.font == borrowed)
            info.fontLayout.font = original;
    if (widthFont_ == borrowed)
        widthFont_ = original;
}

LayoutHandle& LayoutHandle::operator=(LayoutHandle other) noexcept
{
    std::swap(tracker, other.tracker);
    std::swap(id_, other.id_);
    return *this;
}

LayoutHandle::~LayoutHandle()
{
    if (tracker)
        tracker->removeLayout(id());
}
