#include "zuradev/ui/text/style/colour_scheme.h"

#include "ui/model/color_names.h"
#include "zuradev/core/string_util.h"

#include <cstdlib>

namespace
{

constexpr fcolor black = { 0, 0, 0, 1 };
constexpr fcolor white = { 1, 1, 1, 1 };

Style filledStyle(fcolor foreground, fcolor background)
{
    Style style(foreground);
    style.background = background;
    style.defaultBackground = false;
    return style;
}

bool isDark(fcolor c)
{
    return c.r < 0.5f && c.g < 0.5f && c.b < 0.5f;
}

// Puts the global settings into a scheme. The order matters: most colours lie over the background, and what one key
// derives, a later one overrides.
class SchemeReader
{
public:
    SchemeReader(const ColourScheme::Settings& settings, ColourScheme& scheme) : settings(settings), scheme(scheme) {}

    void read()
    {
        readBackground();
        readForeground();
        readCaret();
        readSelection();
        readMargins();
        readHighlights();
    }

private:
    void readBackground()
    {
        if (!find("background"))
            return;
        parsePlainColour("background", scheme.background);
        scheme.background.a = 1;
        scheme.gutter = scheme.background;
        scheme.shadowWidth = isDark(scheme.background) ? 8 : 5;
    }

    void readForeground()
    {
        if (parseBlendedColour("foreground", foreground))
        {
            scheme.selectionStyle.foreground = scheme.inactiveSelectionStyle.foreground = foreground;
            scheme.gutterForeground = faded(foreground, 0.5f);
            scheme.rulerColour = faded(foreground, 0.25f);
        }
    }

    void readCaret()
    {
        parseBlendedColour("caret", scheme.caret);
        if (find("lineHighlight"))
        {
            parsePlainColour("lineHighlight", scheme.lineHighlight);
            scheme.inactiveLineHighlight = faded(scheme.lineHighlight, 0.5f);
            scheme.inactiveLineHighlight.a = scheme.lineHighlight.a;
        }
    }

    void readSelection()
    {
        Style& active = scheme.selectionStyle;
        Style& inactive = scheme.inactiveSelectionStyle;
        if (parseBlendedColour("selection", active.background))
        {
            inactive.background = faded(active.background, 0.5f);
            scheme.selectionBorder = darken(active.background, 0.75f);
        }
        if (parseBlendedColour("selectionForeground", active.foreground))
        {
            inactive.foreground = active.foreground;
            scheme.transparentSelection = false;
        }
        parseBlendedColour("selectionBorder", scheme.selectionBorder);
        parseBlendedColour("inactiveSelection", inactive.background);
        parseBlendedColour("inactiveSelectionForeground", inactive.foreground);
    }

    void readMargins()
    {
        parseBlendedColour("gutter", scheme.gutter);
        parseBlendedColour("gutterForeground", scheme.gutterForeground);
        scheme.minimapBorder = colourOr("minimapBorder", faded(scheme.caret, 0.5f));
        scheme.guide = colourOr("guide", faded(foreground, 0.15f));
        scheme.activeGuide = colourOr("activeGuide", faded(foreground, 0.35f));
        scheme.stackGuide = colourOr("stackGuide", scheme.activeGuide);

        parseBlendedColour("shadow", scheme.shadow);
        if (const std::string* width = find("shadowWidth"); width && std::atoi(width->c_str()) > 0)
            scheme.shadowWidth = std::atoi(width->c_str());
    }

    void readHighlights()
    {
        const fcolor highlight = faded(scheme.caret, 0.75f);
        scheme.highlightStyle.background = colourOr("highlight", highlight);
        scheme.highlightStyle.foreground = colourOr("highlightForeground", inverseColour(highlight));
        parseBlendedColour("findHighlight", scheme.findHighlightStyle.background);
        parseBlendedColour("findHighlightForeground", scheme.findHighlightStyle.foreground);

        const fcolor mark = faded(scheme.caret, 0.65f);
        const HighlightOptions brackets = { colourOr("brackets", mark), HighlightOptions::solidUnderline };
        scheme.bracketsOptions = readHighlightOptions("brackets", brackets);
        scheme.bracketContentsOptions = readHighlightOptions("bracketContents", brackets);
        scheme.tagsOptions = readHighlightOptions("tags", { mark, HighlightOptions::stippledUnderline });
    }

    HighlightOptions readHighlightOptions(const std::string& prefix, HighlightOptions options) const
    {
        parseBlendedColour(prefix + "Foreground", options.colour);
        const std::string* text = find(prefix + "Options");
        if (!text)
            return options;

        options = { options.colour };
        std::vector<const_substring> words;
        zevur::split(*text, " ", words);
        for (const const_substring word : words)
        {
            if (word == "underline")
                options.underline = HighlightOptions::solidUnderline;
            else if (word == "stippled_underline")
                options.underline = HighlightOptions::stippledUnderline;
            else if (word == "squiggly_underline")
                options.underline = HighlightOptions::squigglyUnderline;
            else if (word == "foreground")
                options.foreground = true;
        }
        return options;
    }

    const std::string* find(std::string_view key) const
    {
        const auto setting = settings.find(key);
        return setting == settings.end() ? nullptr : &setting->second;
    }

    color colourAt(std::string_view key) const { return find(key) ? parseColour(*find(key)) : color(); }

    // Both leave out alone when the key is absent or holds no colour.
    void parsePlainColour(std::string_view key, fcolor& out) const
    {
        if (const color c = colourAt(key); isSet(c))
            out = to_fcolor(c);
    }
    bool parseBlendedColour(std::string_view key, fcolor& out) const
    {
        const color c = colourAt(key);
        if (isSet(c))
            out = blendedColour(c, scheme.background);
        return isSet(c);
    }

    fcolor colourOr(std::string_view key, fcolor derived) const
    {
        parseBlendedColour(key, derived);
        return derived;
    }

    // This share of the colour, and the rest of the background.
    fcolor faded(fcolor c, float share) const { return lerp(share, c, scheme.background); }

    const ColourScheme::Settings& settings;
    ColourScheme& scheme;
    fcolor foreground = black;
};

} // namespace

ColourScheme::ColourScheme()
    : selectionStyle(filledStyle(white, { 0, 0, 1, 1 })),
      inactiveSelectionStyle(filledStyle(white, { 0.6f, 0.6f, 0.6f, 1 })), highlightStyle(selectionStyle),
      findHighlightStyle(filledStyle(black, to_fcolor({ 255, 231, 146, 255 })))
{}

ColourScheme::ColourScheme(const Settings& settings) : ColourScheme()
{
    SchemeReader(settings, *this).read();
}

color parseColour(const std::string& text)
{
    color c;
    return find_color_by_name(text.c_str(), &c) ? c : color();
}

fcolor blendedColour(color c, fcolor background)
{
    const fcolor translucent = to_fcolor(c);
    fcolor blended = lerp(translucent.a, translucent, background);
    blended.a = 1;
    return blended;
}

fcolor inverseColour(fcolor c)
{
    // The inverse of a middling grey is the same grey.
    const auto middling = [](float channel) { return channel >= 0.35f && channel < 0.65f; };
    if (middling(c.r) && middling(c.g) && middling(c.b))
        return white;
    return { 1 - c.r, 1 - c.g, 1 - c.b, 1 };
}
