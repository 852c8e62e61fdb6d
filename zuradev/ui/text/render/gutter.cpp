#include "zuradev/ui/text/render/gutter.h"

#include "zuradev/ui/text/render/canvas.h"
#include "zuradev/ui/text/render/frame.h"
#include "zuradev/ui/text/render/theme_images.h"
#include "zuradev/ui/text/render/token_visitors.h"
#include "zuradev/ui/text/render/view_style.h"
#include "zuradev/ui/text/render/visible_regions.h"

namespace
{

constexpr float iconColumnWidth = themeImageSize;
constexpr float numberPadding = 3; // on their right
constexpr float foldColumnWidth = 12;

// Draws the gutter of each line that a walk reports. It asks the sets about that line alone, and about those that a
// fold joins to it.
class LinePrinter
{
public:
    LinePrinter(const TextLayout& layout, const Frame& frame, const GutterContents& contents, const ViewStyle& style,
                std::vector<interval2d>& textHighlights)
        : frame(frame), contents(contents), style(style), textHighlights(textHighlights), font(frame.fontLayout.font),
          lastRow(int(layout.storage().countNewlines())), width(measureGutter(layout, contents.lineNumbers))
    {}

    void visitNewLine(double textTop, double top, double bottom, int row, SelectionRegion line)
    {
        // The place behind a line feed belongs to the next line.
        const int64_t end = row == lastRow ? line.end() : line.end() - 1;
        if (bottom <= top)
        {
            shown.places.b = end;
            return;
        }
        drawShownLine();
        shown = { textTop, top, bottom, row, { line.begin(), end } };
    }

    // Once it is known where the line ends. After the walk, this is for the last one.
    void drawShownLine()
    {
        if (shown.bottom <= shown.top || shown.bottom < 0 || shown.top > frame.walked.y1 - frame.walked.y0)
            return;
        drawHighlight(shown.places, frame.toCanvas(shown.top), frame.toCanvas(shown.bottom) - 1);
        drawIcon(shown.places, frame.toCanvas(shown.textTop));
        if (contents.lineNumbers)
            drawNumber(shown.row + 1, frame.toCanvas(shown.textTop));
    }

private:
    struct ShownLine
    {
        double textTop = 0, top = 0, bottom = 0;
        int row = 0;
        SelectionRegion places;
    };

    template <class Predicate>
    static bool anyNear(SelectionRegion places, const SelectionSet& regions, Predicate holds)
    {
        const auto [first, last] = visibleRegions(places, regions);
        return std::any_of(regions.begin() + ptrdiff_t(first), regions.begin() + ptrdiff_t(last), holds);
    }

    void drawHighlight(SelectionRegion places, double top, double lastPixel)
    {
        const fcolor& colour = contents.active ? style.lineHighlight : style.inactiveLineHighlight;
        const double right = width + (style.foldButtons ? foldColumnWidth : 0);
        const auto hasCaretHere = [&](SelectionRegion r) {
            return places.contains(r.b - (contents.blockCaret && r.b > r.a));
        };

        if (style.highlightLine && anyNear(places, contents.selection, [](SelectionRegion r) { return r.empty(); }))
        {
            // The text's clip begins one pixel further, so that no pixel takes a translucent colour twice.
            const double textLeft = right + style.margin;
            textHighlights.push_back({ textLeft, top, frame.area.x1 - frame.area.x0, lastPixel });
            frame.canvas->drawQuad({ 0, top, textLeft, lastPixel }, colour);
        }
        else if (anyNear(places, contents.selection, hasCaretHere))
            frame.canvas->drawQuad({ 0, top, right, lastPixel }, colour);
    }

    void drawIcon(SelectionRegion places, double textTop) const
    {
        const auto icon = std::ranges::find_if(contents.icons, [&](const GutterIcon& candidate) {
            return anyNear(places, *candidate.regions, [&](SelectionRegion r) { return places.contains(r.begin()); });
        });
        if (icon == contents.icons.end())
            return;
        const double y = textTop + std::floor(std::max(0.0, (font->lineHeight - themeImageSize) / 2 + 0.5));
        frame.canvas->drawTexture({ 0, y, themeImageSize, y + themeImageSize }, icon->texture, icon->tint);
    }

    void drawNumber(int number, double textTop) const
    {
        const std::wstring digits = std::to_wstring(number);
        const double x = width - double(digits.size()) * font->charWidth('0') - numberPadding;
        font->draw({ x, textTop }, digits, color(style.gutterForeground), false);
    }

    const Frame& frame;
    const GutterContents& contents;
    const ViewStyle& style;
    std::vector<interval2d>& textHighlights;
    UnicodeFont* const font;
    const int lastRow;
    const float width;
    ShownLine shown; // without height before the first
};

} // namespace

float measureGutter(const TextLayout& layout, bool lineNumbers)
{
    if (!lineNumbers)
        return iconColumnWidth;
    const size_t digits = std::to_string(int64_t(layout.storage().countNewlines()) + 1).size();
    return std::ceil(layout.info().fontLayout.font->charWidth('0') * float(digits) + iconColumnWidth) + numberPadding;
}

void paintGutter(TextLayout& layout, Canvas* canvas, const interval2d& area, const GutterContents& contents,
                 const ViewStyle& style, std::vector<interval2d>& textHighlights)
{
    const Frame frame(canvas, layout.info().fontLayout, area);
    if (frame.empty())
        return;

    NullTextRenderer noText;
    LinePrinter printer(layout, frame, contents, style, textHighlights);
    frame.fontLayout.font->begin(false);
    visitNewLines(layout, noText, printer, frame.walked);
    printer.drawShownLine();
    frame.fontLayout.font->end();
}
