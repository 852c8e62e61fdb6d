#pragma once

#include "zuradev/ui/text/render/canvas.h"

#include <map>
#include <memory>

class FingerprintCanvas;
class px_render_context;

// The canvas that draws through a render context, which a control lends it for the time of one drawing.
class px_canvas final : public Canvas
{
public:
    // Lends a context for its own lifetime.
    class Loan
    {
    public:
        Loan(px_canvas* canvas, px_render_context* context, float scale = 1);
        Loan(const Loan&) = delete;
        ~Loan();

    private:
        px_canvas* const canvas;
    };

    px_canvas();
    ~px_canvas() override;

    UnicodeFont* loadFont(const std::wstring& face, float size, unsigned flags) override;
    double dpi_scale_factor() override;
    rect clipRect() override;
    void drawQuad(const interval2d& area, const fcolor& colour) override;
    void drawRect(const rect& area, const fcolor& colour) override;
    void drawTexture(const rect& area, unsigned texture, color tint) override;
    void drawLine(const point& a, const point& b, const fcolor& colour) override;
    void drawStippledLine(const point& a, const point& b, const fcolor& colour) override;
    void drawPolyLine(const point* points, unsigned count, const fcolor& colour) override;

    px_render_context* context = nullptr;     // null between drawings
    float scale = 1;                          // multiplies every coordinate; below 1 in the minimap
    FingerprintCanvas* fingerprint = nullptr; // while there is one, the fonts draw on it

private:
    struct font_desc
    {
        std::wstring face;
        float size;
        unsigned flags;

        auto operator<=>(const font_desc&) const = default;
    };

    std::unique_ptr<UnicodeFont> createFont(const font_desc& description);
    rect scaled(const rect& area) const;

    std::map<font_desc, std::unique_ptr<UnicodeFont>> fontCache;
};

// The canvas of all views. The engine's start-up makes it, and it is never destroyed.
extern px_canvas* g_canvas;
