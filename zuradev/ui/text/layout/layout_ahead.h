#pragma once

#include "zuradev/ui/text/layout/unicode_font.h"
#include "zuradev/ui/text/token/layout_tracker.h"

#include <unordered_map>
#include <unordered_set>

// The widths of a font, for another thread than the main one. Characters beyond ASCII are measured by the main thread,
// which must not wait for the other meanwhile.
class BorrowedFont final : public UnicodeFont
{
public:
    explicit BorrowedFont(UnicodeFont* original);

    // Announces a text. When its first character is needed, the main thread measures those of all such texts together.
    void expect(zevur::usubstring text);

    void fillCharWidthTable(int first, int count, float* out) const override;
    void draw(point, zevur::usubstring, color, bool) override {}

    UnicodeFont* const original;

private:
    float widthOf(wchar_t c) const;
    void measureExpected() const;

    mutable std::unordered_map<wchar_t, float> widths;
    mutable std::unordered_set<wchar_t> expected; // and still to be measured
};

// A layout that is made while a text is being read, for the view that waits for it.
struct LayoutAhead
{
    std::unique_ptr<BorrowedFont> font;
    LayoutHandle handle;
};
