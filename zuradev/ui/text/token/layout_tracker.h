#pragma once

#include "zuradev/ui/text/layout/layout_info.h"
#include "zuradev/ui/text/token/token_table.h"

#include <list>

class LayoutHandle;
class NewSyntax;
class Styler;

// What all token buffers of a document share: its grammar, tokens and colour scheme, and the layouts of its views.
class LayoutTracker
{
public:
    LayoutTracker(const LayoutTracker&) = delete;
    virtual ~LayoutTracker();

    const SP<NewSyntax>& syntax() const { return syntax_; }
    const SP<Styler>& styler() const { return styler_; }
    const TokenTable& tokenTable() const { return *tokenTable_; }

    // A layout is kept until its handle goes, which must be before the tracker does. Its id is its place among the
    // others, and so falls when an earlier one is removed.
    virtual LayoutHandle addLayout(const LayoutInfo& info) = 0;
    unsigned layoutCount() const { return unsigned(layouts.size()); }
    const LayoutInfo& layoutInfo(unsigned id) const { return layouts[id]; }

    // The font in which the tokens remember their widths. Layouts in another one measure as they go.
    const UnicodeFont* widthFont() const { return widthFont_; }

protected:
    friend class LayoutHandle;

    // Plain text in the built-in colours.
    LayoutTracker();

    virtual void removeLayout(unsigned id) = 0;

    LayoutHandle registerLayout(const LayoutInfo& info);
    void unregisterLayout(unsigned id);

    // Makes it the width font, unless a layout still uses the present one.
    void offerWidthFont(const UnicodeFont* font);
    // Puts the original in the place of a font that has lent its widths.
    void returnFont(const UnicodeFont* borrowed, UnicodeFont* original);

    SP<NewSyntax> syntax_; // owns the scopes and states that the tokens point to
    SP<Styler> styler_;
    std::shared_ptr<TokenTable> tokenTable_; // with the lines that undo keeps
    std::vector<LayoutInfo> layouts;
    uint32_t nodeRevision_ = 0; // raised by every change that only the nodes in the tree are told of

private:
    std::list<unsigned> layoutIds; // 0, 1, 2 and so on, in places that the handles can point to
    const UnicodeFont* widthFont_ = nullptr;
};

// Owns one layout of a tracker, or none.
class LayoutHandle
{
public:
    LayoutHandle() = default;
    LayoutHandle(LayoutTracker* tracker, const unsigned* id) : tracker(tracker), id_(id) {}
    LayoutHandle(LayoutHandle&& other) noexcept : tracker(std::exchange(other.tracker, nullptr)), id_(other.id_) {}
    LayoutHandle& operator=(LayoutHandle other) noexcept;
    ~LayoutHandle();

    explicit operator bool() const { return tracker != nullptr; }
    unsigned id() const { return *id_; }

private:
    LayoutTracker* tracker = nullptr;
    const unsigned* id_ = nullptr;
};
