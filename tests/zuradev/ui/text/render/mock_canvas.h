#pragma once

#include "zuradev/ui/text/layout/unicode_font.h"
#include "zuradev/ui/text/render/canvas.h"

#include <map>

// Writes down what is drawn, and in which colour. Every character is 10 by 10, but the italic "€" is wider.
class MockCanvas : public Canvas
{
public:
    // A "text" is given like "0,10 abc"; a "quad", "rect", "image", "line" or "dots" like "0,0 9,9", an "outline" by
    // the rectangle around its points. Text is followed by "(b)" for bold, "(i)" for italic and "(s)" with spaces
    // shown.
    std::vector<std::string> drawn(const std::string& kind, std::optional<color> ink = {}) const
    {
        std::vector<std::string> found;
        for (const Stroke& stroke : strokes)
            if (stroke.kind == kind && stroke.ink == ink.value_or(stroke.ink))
                found.push_back(stroke.details);
        return found;
    }

    std::vector<std::string> drawn(const std::string& kind, const fcolor& ink) const { return drawn(kind, color(ink)); }

    UnicodeFont* loadFont(const std::wstring&, float, unsigned flags) override
    {
        return &fonts.try_emplace(flags, this, flags).first->second;
    }

    double dpi_scale_factor() override { return 1; }
    rect clipRect() override { return clip; }
    void drawQuad(const interval2d& a, const fcolor& c) override { note("quad", color(c), { a.x0, a.y0, a.x1, a.y1 }); }
    void drawRect(const rect& area, const fcolor& c) override { note("rect", color(c), area); }
    void drawTexture(const rect& area, unsigned, color tint) override { note("image", tint, area); }
    void drawLine(const point& a, const point& b, const fcolor& c) override
    {
        note("line", color(c), { a.x, a.y, b.x, b.y });
    }

    void drawStippledLine(const point& a, const point& b, const fcolor& c) override
    {
        note("dots", color(c), { a.x, a.y, b.x, b.y });
    }

    void drawPolyLine(const point* points, unsigned count, const fcolor& c) override
    {
        rect bounds{ points->x, points->y, points->x, points->y };
        for (unsigned i = 1; i < count; i++)
            bounds = encompass(bounds, points[i]);
        note("outline", color(c), bounds);
    }

    struct Stroke
    {
        std::string kind;
        color ink;
        std::string details;
    };

    rect clip;
    std::vector<Stroke> strokes;

private:
    struct MockUnicodeFont : UnicodeFont
    {
        MockUnicodeFont(MockCanvas* canvas, unsigned flags) : UnicodeFont(10), canvas(canvas), flags(flags) {}

        void fillCharWidthTable(int first, int count, float* out) const override
        {
            std::fill_n(out, count, first == L'€' && (flags & fontItalic) ? 15 : 10);
        }

        void draw(point p, zevur::usubstring text, color ink, bool drawSpaces) override
        {
            std::ostringstream details;
            details << p << ' ' << text << (flags & fontBold ? "(b)" : "") << (flags & fontItalic ? "(i)" : "")
                    << (drawSpaces ? "(s)" : "");
            canvas->strokes.push_back({ "text", ink, details.str() });
        }

        MockCanvas* canvas;
        unsigned flags;
    };

    void note(const char* kind, color ink, rect area)
    {
        std::ostringstream details;
        details << point{ area.x1, area.y1 } << ' ' << point{ area.x2, area.y2 };
        strokes.push_back({ kind, ink, details.str() });
    }

    std::map<unsigned, MockUnicodeFont> fonts;
};
