#include "zuradev/ui/text/render/view_style.h"

#include "base/log.h"
#include "ui/settings/setting_or.h"
#include "zuradev/ui/text/layout/unicode_font.h"
#include "zuradev/ui/text/render/canvas.h"
#include "zuradev/ui/text/render/font_settings.h"
#include "zuradev/ui/text/style/styler_manager.h"
#include "zuradev/ui/text/syntax/syntax_manager.h"

namespace
{

using Words = std::vector<std::string>;

constexpr wchar_t defaultFontFace[] = L"Courier New";
constexpr float defaultFontSize = 10, minFontSize = 2, maxFontSize = 128;
constexpr int64_t defaultTabSize = 4, maxTabSize = 1024;
constexpr float widthTolerance = 0.001f;

// Keeps the height of the longest text finite.
constexpr float maxLinePadding = 10000;

constexpr std::pair<const char*, bool ViewStyle::*> switches[] = {
    { "gutter", &ViewStyle::showGutter },
    { "line_numbers", &ViewStyle::lineNumbers },
    { "fold_buttons", &ViewStyle::foldButtons },
    { "fade_fold_buttons", &ViewStyle::fadeFoldButtons },
    { "draw_centered", &ViewStyle::drawCentered },
    { "scroll_past_end", &ViewStyle::scrollPastEnd },
    { "want_vertical_scroll_bar", &ViewStyle::wantVerticalScrollBar },
    { "want_horizontal_scroll_bar", &ViewStyle::wantHorizontalScrollBar },
    { "draw_minimap_border", &ViewStyle::drawMinimapBorder },
    { "highlight_line", &ViewStyle::highlightLine },
    { "match_brackets", &ViewStyle::matchBrackets },
    { "match_brackets_content", &ViewStyle::matchBracketContents },
    { "match_tags", &ViewStyle::matchTags },
    { "match_selection", &ViewStyle::matchSelection },
    { "draw_debug", &ViewStyle::drawDebug },
    { "drag_text", &ViewStyle::dragText },
    { "inverse_cursor_state", &ViewStyle::inverseCaretState },
    { "inverse_caret_state", &ViewStyle::inverseCaretState }, // the later one wins
};

constexpr uint8_t allStipples = stippleNormalGuides | stippleActiveGuide | stippleStackGuides;

struct GuideOption
{
    std::string_view word;
    uint8_t sets, clears;
};

constexpr GuideOption guideOptions[] = {
    { "draw_normal", drawNormalGuides, 0 },           { "draw_active", drawActiveGuide | drawStackGuides, 0 },
    { "draw_active_single", drawActiveGuide, 0 },     { "solid", 0, allStipples },
    { "normal_solid", 0, stippleNormalGuides },       { "active_solid", 0, stippleStackGuides },
    { "active_single_solid", 0, stippleActiveGuide },
};

constexpr std::pair<std::string_view, CaretStyle> caretStyles[] = {
    { "smooth", CaretStyle::Smooth },
    { "phase", CaretStyle::Phase },
    { "solid", CaretStyle::Solid },
    { "wide", CaretStyle::Solid },
};

bool equallyWide(const UnicodeFont* a, wchar_t inA, const UnicodeFont* b, wchar_t inB)
{
    return std::abs(a->charWidth(inA) - b->charWidth(inB)) < widthTolerance;
}

// All text is measured in the regular font, so variants are of use only when they are just as wide.
FontVariants loadFonts(Canvas& canvas, const settings& options)
{
    const auto words = setting_or<Words>(options, "font_options");
    const bool noBold = std::ranges::count(words, "no_bold"), noItalic = std::ranges::count(words, "no_italic");

    auto load = [&](unsigned variant) { return loadFontOfSettings(canvas, options, variant); };
    UnicodeFont* regular = load(0);
    const FontVariants plain = { regular, regular, regular, regular };
    if ((noBold && noItalic) || !equallyWide(regular, 'i', regular, 'm'))
        return plain;

    const FontVariants fonts = { regular, load(fontBold), load(fontItalic), load(fontBold | fontItalic) };
    if (!std::ranges::all_of(fonts, [&](const UnicodeFont* font) { return equallyWide(font, 'm', regular, 'm'); }))
        return plain;
    return { regular, noBold ? regular : fonts[1], noItalic ? regular : fonts[2], fonts[3] };
}

bool isProse(const std::wstring& syntax)
{
    static const selector_node* const prose = parse_selector("- source").release();
    const std::string scope = SyntaxManager::instance()->scopeForSyntaxFile(syntax);
    return prose->match(scope_segments(scope)) != 0;
}

bool wantsWordWrap(const settings& options, const ViewStyle::Geometry& geometry)
{
    const auto word = setting_or<std::string>(options, "word_wrap");
    if (word == "auto")
        return isProse(geometry.syntax);
    if (word == "true" || word == "false")
        return word == "true";
    return setting_or(options, "word_wrap", geometry.wordWrap);
}

float linePadding(const settings& options, const char* key, float old)
{
    return std::floor(std::clamp(setting_or(options, key, old), -maxLinePadding, maxLinePadding));
}

void applyGeometry(ViewStyle::Geometry& geometry, Canvas& canvas, const settings& options)
{
    geometry.syntax = setting_or(options, "syntax", geometry.syntax);
    geometry.colourSchemePath = setting_or<std::wstring>(options, "color_scheme");
    geometry.fonts = loadFonts(canvas, options);
    geometry.font = geometry.fonts[0];

    const int64_t tabSize = std::clamp<int64_t>(setting_or(options, "tab_size", defaultTabSize), 1, maxTabSize);
    geometry.tabWidth = std::max(1.0f, float(tabSize) * geometry.font->spaceWidth());
    geometry.wrapWidth = std::max(0.0f, setting_or<float>(options, "wrap_width")) * geometry.font->emWidth();
    geometry.wordWrap = wantsWordWrap(options, geometry);
    geometry.indentSubsequentLines = setting_or(options, "indent_subsequent_lines", geometry.indentSubsequentLines);
    geometry.linePaddingTop = linePadding(options, "line_padding_top", geometry.linePaddingTop);
    geometry.linePaddingBottom = linePadding(options, "line_padding_bottom", geometry.linePaddingBottom);
}

uint8_t readIndentGuideFlags(const settings& options)
{
    uint8_t flags = allStipples;
    for (const std::string& word : setting_or<Words>(options, "indent_guide_options"))
    {
        if (auto option = std::ranges::find(guideOptions, word, &GuideOption::word); option != std::end(guideOptions))
            flags = (flags | option->sets) & ~option->clears;
        else
            log_helper() << "Unknown indent guide option: " << word;
    }
    return setting_or(options, "draw_indent_guides", true) ? flags : 0;
}

void applyCaret(ViewStyle& style, const settings& options)
{
    const auto word = setting_or<std::string>(options, "caret_style");
    style.caretStyle = CaretStyle::Blink;
    for (const auto& [name, caretStyle] : caretStyles)
        if (word == name)
            style.caretStyle = caretStyle;
    style.wideCaret = setting_or(options, "wide_caret", word == "wide");
    style.caretBlinkInterval = setting_or(options, "caret_blink_interval", style.caretBlinkInterval);
}

} // namespace

UnicodeFont* loadFontOfSettings(Canvas& canvas, const settings& options, unsigned variant)
{
    const auto face = setting_or<std::wstring>(options, "font_face", defaultFontFace);
    const float size = std::clamp(setting_or(options, "font_size", defaultFontSize), minFontSize, maxFontSize);
    for (const std::string& word : setting_or<Words>(options, "font_options"))
        variant |= font_style_from_string(word);
    return canvas.loadFont(face, size, variant);
}

LayoutInfo ViewStyle::Geometry::layoutInfo(float width, SP<FoldData> folds) const
{
    return { fontLayout(), wordWrap && width > 0 ? width : LayoutInfo::noWrapping, indentSubsequentLines,
             std::move(folds) };
}

ViewStyle::ViewStyle(Canvas* canvas) : canvas(canvas)
{
    geometry.font = canvas->loadFont(L"#Null", defaultFontSize, 0);
    geometry.fonts.fill(geometry.font);
}

void ViewStyle::apply(const SP<settings>& options)
{
    applyGeometry(geometry, *canvas, *options);
    for (const auto& [key, flag] : switches)
        this->*flag = setting_or(*options, key, this->*flag);
    margin = setting_or(*options, "margin", margin);

    ColourScheme::operator=(StylerManager::instance()->load(geometry.colourSchemePath)->colourScheme());
    if (!setting_or(*options, "draw_shadows", true))
        shadowWidth = 0;

    indentGuideFlags = readIndentGuideFlags(*options);
    rulers = setting_or<std::vector<float>>(*options, "rulers");
    for (float& ruler : rulers)
        ruler = std::floor(ruler * geometry.font->spaceWidth());

    const auto whiteSpace = setting_or<std::string>(*options, "draw_white_space");
    drawWhiteSpace = whiteSpace == "all";
    drawWhiteSpaceInSelection = drawWhiteSpace || whiteSpace == "selection";
    applyCaret(*this, *options);
}
