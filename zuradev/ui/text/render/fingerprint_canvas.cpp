#include "zuradev/ui/text/render/fingerprint_canvas.h"

#include "zuradev/ui/text/layout/unicode_font.h"
#include "zuradev/ui/text/render/px_canvas.h"

namespace
{

// How many points beyond its coordinates anything may colour: lines have a width, and positions are rounded.
constexpr double spill = 2;

// How far ink may stand above and below a font's line, as a share of its height: accents and borrowed glyphs do.
constexpr double inkOverhang = 0.5;

constexpr uint64_t mix(uint64_t hash, uint64_t word)
{
    constexpr uint64_t multiplier = 0x9E3779B97F4A7C15;
    hash = (hash ^ word) * multiplier + 1;
    return hash ^ hash >> 32;
}

constexpr uint64_t bitsOf(double number)
{
    return std::bit_cast<uint64_t>(number);
}

template <class... Words>
constexpr uint64_t hashOf(Words... words)
{
    uint64_t hash = 0;
    ((hash = mix(hash, uint64_t(words))), ...);
    return hash;
}

} // namespace

FingerprintCanvas::FingerprintCanvas(px_canvas* real, const rect& area, double left, double scale)
    : real(real), scale(scale), clip{ left, 0, left + area.width() / scale, area.height() / scale }, result{
          area, std::vector<uint64_t>(size_t(std::ceil(std::max(area.height(), 0.0) / Fingerprint::stripHeight)))
      }
{
    real->fingerprint = this;
}

FingerprintCanvas::~FingerprintCanvas()
{
    real->fingerprint = nullptr;
}

void FingerprintCanvas::dependOn(double number)
{
    add(clip.y1, clip.y2, bitsOf(number));
}

void FingerprintCanvas::dependOn(const fcolor& colour)
{
    add(clip.y1, clip.y2, color(colour).packed());
}

void FingerprintCanvas::drawText(const UnicodeFont& font, point p, zevur::usubstring text, color ink, bool drawSpaces)
{
    uint64_t hash = hashOf(reinterpret_cast<uintptr_t>(&font), bitsOf(p.x), bitsOf(p.y), ink.packed(), drawSpaces);
    for (const wchar_t c : text)
        hash = mix(hash, uint64_t(c));
    const double overhang = inkOverhang * font.lineHeight;
    add(p.y - overhang, p.y + font.lineHeight + overhang, hash);
}

UnicodeFont* FingerprintCanvas::loadFont(const std::wstring& face, float size, unsigned flags)
{
    return real->loadFont(face, size, flags);
}

void FingerprintCanvas::drawQuad(const interval2d& area, const fcolor& colour)
{
    addStroke(Stroke::quad, { area.x0, area.y0 }, { area.x1, area.y1 }, colour);
}

void FingerprintCanvas::drawRect(const rect& area, const fcolor& colour)
{
    addStroke(Stroke::rectangle, { area.x1, area.y1 }, { area.x2, area.y2 }, colour);
}

void FingerprintCanvas::drawTexture(const rect& area, unsigned texture, color tint)
{
    add(area.y1, area.y2,
        hashOf(bitsOf(area.x1), bitsOf(area.y1), bitsOf(area.x2), bitsOf(area.y2), texture, tint.packed()));
}

void FingerprintCanvas::drawLine(const point& a, const point& b, const fcolor& colour)
{
    addStroke(Stroke::line, a, b, colour);
}

void FingerprintCanvas::drawStippledLine(const point& a, const point& b, const fcolor& colour)
{
    addStroke(Stroke::stippledLine, a, b, colour);
}

void FingerprintCanvas::drawPolyLine(const point* points, unsigned count, const fcolor& colour)
{
    for (unsigned i = 1; i < count; i++)
        addStroke(Stroke::outline, points[i - 1], points[i], colour);
}

std::pair<size_t, size_t> FingerprintCanvas::stripsNear(double top, double bottom) const
{
    const auto strip = [this](double y) {
        return size_t(std::clamp(y * (1 / Fingerprint::stripHeight), 0.0, double(result.strips.size())));
    };
    return { strip(top * scale - spill), strip(bottom * scale + spill + Fingerprint::stripHeight) };
}

void FingerprintCanvas::add(double top, double bottom, uint64_t hash)
{
    const auto [first, last] = stripsNear(top, bottom);
    for (size_t i = first; i < last; i++)
        result.strips[i] = mix(result.strips[i], hash);
}

// A strip is told only what it shows of the stroke, so that the side of a growing selection changes at its end alone.
// Strokes are upright or level but for the cut corners of an outline, which are too short to be affected.
void FingerprintCanvas::addStroke(Stroke kind, point from, point to, const fcolor& colour)
{
    const uint64_t hash = hashOf(kind, bitsOf(from.x), bitsOf(to.x), color(colour).packed());
    const auto [first, last] = stripsNear(std::min(from.y, to.y), std::max(from.y, to.y));
    for (size_t i = first; i < last; i++)
    {
        const double top = double(i) * Fingerprint::stripHeight;
        const auto within = [&](double y) {
            return bitsOf(std::clamp(y * scale, top - spill, top + Fingerprint::stripHeight + spill));
        };
        result.strips[i] = hashOf(result.strips[i], hash, within(from.y), within(to.y));
    }
}
