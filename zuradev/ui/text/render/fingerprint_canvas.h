#pragma once

#include "zuradev/core/usubstring.h"
#include "zuradev/ui/text/render/canvas.h"
#include "zuradev/ui/text/render/fingerprint.h"

class px_canvas;

// A canvas that makes a fingerprint in place of pixels. While it lives, the fonts of the real one draw on it.
class FingerprintCanvas final : public Canvas
{
public:
    // The picture lies in `area` of its owner. It shows the view from x = `left` on, multiplied by `scale`.
    FingerprintCanvas(px_canvas* real, const rect& area, double left, double scale = 1);
    FingerprintCanvas(const FingerprintCanvas&) = delete;
    ~FingerprintCanvas() override;

    // Takes in something that is not drawn on the canvas, but on which all of the picture depends.
    void dependOn(double number);
    void dependOn(const fcolor& colour);

    void drawText(const UnicodeFont& font, point p, zevur::usubstring text, color ink, bool drawSpaces);

    Fingerprint finish() { return std::move(result); }

    UnicodeFont* loadFont(const std::wstring& face, float size, unsigned flags) override;
    double dpi_scale_factor() override { return 1; }
    rect clipRect() override { return clip; }
    void drawQuad(const interval2d& area, const fcolor& colour) override;
    void drawRect(const rect& area, const fcolor& colour) override;
    void drawTexture(const rect& area, unsigned texture, color tint) override;
    void drawLine(const point& a, const point& b, const fcolor& colour) override;
    void drawStippledLine(const point& a, const point& b, const fcolor& colour) override;
    void drawPolyLine(const point* points, unsigned count, const fcolor& colour) override;

private:
    enum class Stroke
    {
        quad,
        rectangle,
        line,
        stippledLine,
        outline,
    };

    // The indices [first, last) of the strips into which something between two y of the view can reach.
    std::pair<size_t, size_t> stripsNear(double top, double bottom) const;
    void add(double top, double bottom, uint64_t hash);
    void addStroke(Stroke kind, point from, point to, const fcolor& colour);

    px_canvas* const real;
    const double scale;
    const rect clip;
    Fingerprint result;
};
