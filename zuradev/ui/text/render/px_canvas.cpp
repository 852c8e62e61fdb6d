#include "zuradev/ui/text/render/px_canvas.h"

#include "base/unicode.h"
#include "px/pixel_target.h"
#include "ui/font/system_fonts.h"
#include "zuradev/ui/text/render/px_unicode_font.h"

px_canvas* g_canvas = nullptr;

namespace
{

// Device coordinates of a very long line do not fit an int.
struct DevicePoint
{
    int64_t x, y;
};

// Writes single pixels of one colour as they are, without blending.
class Plotter
{
public:
    Plotter(px_render_context* context, const fcolor& colour) : target(context)
    {
        const color bytes(colour);
        word = uint32_t(bytes.a) << 24 | bytes.r << 16 | bytes.g << 8 | bytes.b;
    }

    // The bias is added before the fraction of a pixel is cut off.
    DevicePoint toDevice(point p, double bias) const
    {
        const auto convert = [&](double value, double translation) {
            return int64_t(std::floor(value * target.scale + bias)) + int64_t(translation * target.scale);
        };
        return { convert(p.x, target.translation.x), convert(p.y, target.translation.y) };
    }

    // So many pixels, a step apart. Only the steps that can lie within the clip are taken.
    void plot(DevicePoint from, DevicePoint step, int64_t count) const
    {
        int64_t first = 0;
        const auto narrow = [&](int64_t start, int64_t stride, int low, int high) {
            if (stride == 0)
                return;
            const int64_t atLow = (low - start) / stride, atHigh = (high - start) / stride;
            first = std::max(first, std::min(atLow, atHigh));
            count = std::min(count, std::max(atLow, atHigh) + 1);
        };
        const recti clip = target.clip;
        narrow(from.x, step.x, clip.x1, clip.x2);
        narrow(from.y, step.y, clip.y1, clip.y2);

        for (int64_t i = first; i < count; i++)
        {
            const int64_t x = from.x + i * step.x, y = from.y + i * step.y;
            if (x >= clip.x1 && x < clip.x2 && y >= clip.y1 && y < clip.y2)
                target.pixel(int(x), int(y)) = word;
        }
    }

private:
    const pixel_target target;
    uint32_t word;
};

int64_t sign(int64_t value)
{
    return (value > 0) - (value < 0);
}

int64_t evenAtOrAfter(int64_t value)
{
    return value + (value & 1);
}

} // namespace

px_canvas::Loan::Loan(px_canvas* canvas, px_render_context* context, float scale) : canvas(canvas)
{
    canvas->context = context;
    canvas->scale = scale;
}

px_canvas::Loan::~Loan()
{
    canvas->context = nullptr;
    canvas->scale = 1;
}

px_canvas::px_canvas() = default;
px_canvas::~px_canvas() = default;

UnicodeFont* px_canvas::loadFont(const std::wstring& face, float size, unsigned flags)
{
    const font_desc description{ face, size, flags };
    std::unique_ptr<UnicodeFont>& font = fontCache[description];
    if (!font)
        font = createFont(description);
    return font.get();
}

std::unique_ptr<UnicodeFont> px_canvas::createFont(const font_desc& description)
{
    const std::string face = convert_wstring_to_utf8(description.face.data(), description.face.size());
    if (face == "#Null")
        return std::make_unique<NullFont>();

    const uint32_t flags = platformFontFlags(description.flags);
    // A text whose face is not installed still stands in columns.
    px_font_t* font = face == "#System" ? get_sized_system_font(description.size, flags)
                                        : px_create_font((face + ",Monospace").c_str(), description.size, flags);
    return std::make_unique<px_unicode_font>(font, this);
}

double px_canvas::dpi_scale_factor()
{
    return context->dpi_scale_factor();
}

rect px_canvas::clipRect()
{
    const rect clip = context->get_clip_rect();
    const point origin = context->get_translation();
    return { (clip.x1 - origin.x) / scale, (clip.y1 - origin.y) / scale, (clip.x2 - origin.x) / scale,
             (clip.y2 - origin.y) / scale };
}

rect px_canvas::scaled(const rect& area) const
{
    return { area.x1 * scale, area.y1 * scale, area.x2 * scale, area.y2 * scale };
}

void px_canvas::drawQuad(const interval2d& area, const fcolor& colour)
{
    const double farEdge = scale == 1 ? 1 : 0;
    drawRect({ area.x0, area.y0, area.x1 + farEdge, area.y1 + farEdge }, colour);
}

void px_canvas::drawRect(const rect& area, const fcolor& colour)
{
    context->draw_rect(scaled(area), color(colour));
}

void px_canvas::drawTexture(const rect& area, unsigned texture, color tint)
{
    context->draw_rect(scaled(area), fill_mode(tint, texture, fill_mode::repeat_type::stretch));
}

void px_canvas::drawLine(const point& a, const point& b, const fcolor& colour)
{
    if (scale != 1)
        return;

    // An upright or level line covers the same pixels as a thin rectangle, which is filled many times faster.
    if (a.x == b.x)
    {
        const double x = std::floor(a.x + 0.5);
        drawRect({ x, std::min(a.y, b.y), x + 1, std::max(a.y, b.y) }, colour);
    }
    else if (a.y == b.y)
        drawRect({ std::min(a.x, b.x), a.y, std::max(a.x, b.x), a.y + 1 }, colour);
    else
        context->draw_line(a, b, color(colour));
}

void px_canvas::drawStippledLine(const point& a, const point& b, const fcolor& colour)
{
    if (scale != 1)
        return;

    const Plotter plotter(context, colour);
    const DevicePoint from = plotter.toDevice(a, 0.5), to = plotter.toDevice(b, 0.5);
    const int thickness = dpi_scale_factor() == 2 ? 2 : 1;
    const auto dots = [](int64_t start, int64_t end) { return (end - evenAtOrAfter(start) + 1) / 2; };

    for (int across = 0; across < thickness; across++)
    {
        if (from.x == to.x)
            plotter.plot({ from.x + across, evenAtOrAfter(from.y) }, { 0, 2 }, dots(from.y, to.y));
        else if (from.y == to.y)
            plotter.plot({ evenAtOrAfter(from.x), from.y + across }, { 2, 0 }, dots(from.x, to.x));
    }
}

void px_canvas::drawPolyLine(const point* points, unsigned count, const fcolor& colour)
{
    if (scale != 1)
        return;

    const Plotter plotter(context, colour);
    for (unsigned i = 1; i < count; i++)
    {
        const DevicePoint from = plotter.toDevice(points[i - 1], 0), to = plotter.toDevice(points[i], 0);
        const int64_t dx = to.x - from.x, dy = to.y - from.y;
        if (dx == 0 || dy == 0 || std::abs(dx) == std::abs(dy))
            plotter.plot(from, { sign(dx), sign(dy) }, std::max(std::abs(dx), std::abs(dy)));
    }
}
