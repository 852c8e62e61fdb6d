#pragma once

#include "px/color.h"
#include "px/geometry.h"
#include "ui/font/code_point_map.h"
#include "zuradev/core/usubstring.h"

// The font of a text view: it draws UTF-32, and remembers the width of every character. Main thread only.
class UnicodeFont
{
public:
    explicit UnicodeFont(float lineHeight) : lineHeight(lineHeight) {}
    UnicodeFont(const UnicodeFont&) = delete;
    virtual ~UnicodeFont() = default;

    float charWidth(wchar_t c) const
    {
        return widthCache.find_or_make(char32_t(c), [=, this] { return measure(c); });
    }

    float stringWidth(zevur::usubstring text) const
    {
        float width = 0;
        for (const wchar_t c : text)
            width += charWidth(c);
        return width;
    }

    float emWidth() const { return charWidth('m'); }
    float maxCharWidth() const { return charWidth('M'); }

    // The unit of tab stops and rulers. It is no blank, which is too narrow for that in a proportional font.
    float spaceWidth() const { return emWidth(); }

    // Measures again, whatever is remembered.
    float calcCharWidth(wchar_t c) { return widthCache.store(char32_t(c), measure(c)); }

    // The widths of consecutive code points.
    virtual void fillCharWidthTable(int first, int count, float* out) const = 0;

    // The point is the top left corner. Spaces that are drawn are dots.
    virtual void draw(point p, zevur::usubstring text, color ink, bool drawSpaces) = 0;

    // A font may hold back what it draws between begin and end, until it is flushed.
    virtual void begin(bool /*scaled*/) {}
    virtual void flushDrawBuffer() {}
    virtual void end() {}

    const float lineHeight;

private:
    float measure(wchar_t c) const
    {
        float width = 0;
        fillCharWidthTable(c, 1, &width);
        return width;
    }

    mutable code_point_map<float> widthCache;
};

// Draws nothing, and all its sizes are 10: the font of a view that has no settings yet.
class NullFont final : public UnicodeFont
{
public:
    static constexpr float size = 10;

    NullFont() : UnicodeFont(size) {}

    void fillCharWidthTable(int, int count, float* out) const override { std::fill_n(out, count, size); }
    void draw(point, zevur::usubstring, color, bool) override {}
};
