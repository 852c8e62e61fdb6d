#pragma once

#include "zuradev/ui/text/layout/layout_info.h"
#include "zuradev/ui/text/style/colour_scheme.h"

#include <vector>

class Canvas;
class settings;

enum class CaretStyle
{
    Solid,
    Smooth,
    Phase,
    Blink,
};

enum IndentGuideFlags : uint8_t
{
    drawNormalGuides = 1,
    drawActiveGuide = 2, // of the caret's block
    drawStackGuides = 4, // of the blocks around that
    stippleNormalGuides = 8,
    stippleActiveGuide = 16,
    stippleStackGuides = 32,
};

// The colour scheme and the settings of a view in typed form, so that no drawing looks up a key. Lengths are in pixels.
struct ViewStyle : ColourScheme
{
    // What decides the layout.
    struct Geometry
    {
        bool operator==(const Geometry&) const = default;

        FontLayoutInfo fontLayout() const { return { font, fonts, tabWidth, linePaddingTop, linePaddingBottom }; }

        // With word wrap, lines wrap at that width unless it is 0.
        LayoutInfo layoutInfo(float width, SP<FoldData> folds) const;

        std::wstring syntax;
        std::wstring colourSchemePath; // empty for the built-in scheme
        UnicodeFont* font = nullptr;   // the regular one; the canvas owns all
        FontVariants fonts = {};
        float tabWidth = 10;
        bool wordWrap = true;
        float wrapWidth = 0; // 0 for the width of the view
        float linePaddingTop = 0;
        float linePaddingBottom = 0;
        bool indentSubsequentLines = true;
    };

    // It has the font "#Null" until settings are applied.
    explicit ViewStyle(Canvas* canvas);

    // A switch, the margin, a padding or the blink interval that the settings lack stays as it is; all else that they
    // lack gets its default.
    void apply(const SP<settings>& options);

    Geometry geometry;
    Canvas* canvas;

    int32_t margin = 4; // left of the text
    bool showGutter = true;
    bool lineNumbers = false;
    bool foldButtons = true;
    bool fadeFoldButtons = true;

    bool drawCentered = false;
    bool scrollPastEnd = true;
    bool wantVerticalScrollBar = true;
    bool wantHorizontalScrollBar = true;
    bool drawMinimapBorder = false;

    bool highlightLine = true;
    bool matchBrackets = true;
    bool matchBracketContents = true;
    bool matchTags = true;
    bool matchSelection = true;

    std::vector<float> rulers;
    uint8_t indentGuideFlags = 0;
    bool drawWhiteSpace = false; // everywhere
    bool drawWhiteSpaceInSelection = false;
    bool drawDebug = false;

    CaretStyle caretStyle = CaretStyle::Smooth;
    bool wideCaret = false;
    bool inverseCaretState = false;
    double caretBlinkInterval = 0; // in seconds; 0 for the desktop's
    bool dragText = true;
};
