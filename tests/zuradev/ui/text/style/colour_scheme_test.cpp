#include "zuradev/ui/text/style/colour_scheme.h"

#include <cmath>
#include <gtest/gtest.h>

namespace
{

// Rounded, as "#rrggbbaa".
std::string hex(fcolor c)
{
    char text[10] = "#";
    int at = 1;
    for (float channel : { c.r, c.g, c.b, c.a })
        at += std::snprintf(text + at, 3, "%02x", uint8_t(std::lround(channel * 255)));
    return text;
}

ColourScheme scheme(const ColourScheme::Settings& settings)
{
    return ColourScheme(settings);
}

} // namespace

TEST(ColourScheme, DerivesWhatTheSettingsLeaveOut)
{
    const ColourScheme s = scheme({ { "background", "#00000080" },
                                    { "foreground", "#c8c8c8" },
                                    { "caret", "#c80000" },
                                    { "selection", "#0000c8" },
                                    { "lineHighlight", "#c8c8c820" } });
    const std::pair<fcolor, const char*> cases[] = {
        { s.background, "#000000ff" },
        { s.gutter, "#000000ff" },
        { s.gutterForeground, "#646464ff" },
        { s.rulerColour, "#323232ff" },
        { s.guide, "#1e1e1eff" },
        { s.activeGuide, "#464646ff" },
        { s.stackGuide, "#464646ff" },
        { s.minimapBorder, "#640000ff" },
        { s.selectionStyle.foreground, "#c8c8c8ff" },
        { s.inactiveSelectionStyle.foreground, "#c8c8c8ff" },
        { s.inactiveSelectionStyle.background, "#000064ff" },
        { s.selectionBorder, "#000096ff" },
        { s.lineHighlight, "#c8c8c820" },
        { s.inactiveLineHighlight, "#64646420" },
        { s.highlightStyle.background, "#960000ff" },
        { s.highlightStyle.foreground, "#69ffffff" },
        { s.bracketsOptions.colour, "#820000ff" },
        { s.tagsOptions.colour, "#820000ff" },
    };
    for (auto& c : cases)
        EXPECT_EQ(hex(c.first), c.second) << "case " << &c - cases;
    EXPECT_TRUE(s.transparentSelection);
    EXPECT_EQ(s.bracketContentsOptions.underline, HighlightOptions::solidUnderline);
    EXPECT_EQ(s.tagsOptions.underline, HighlightOptions::stippledUnderline);

    const ColourScheme bare = scheme({});
    EXPECT_EQ(hex(bare.guide), "#d9d9d9ff");
    EXPECT_EQ(hex(bare.gutterForeground), "#000000ff");
}

TEST(ColourScheme, EveryKeyLiesOverTheBackgroundAndWinsOverWhatIsDerived)
{
    ColourScheme s;
    const std::pair<const char*, const fcolor*> cases[] = {
        { "caret", &s.caret },
        { "selection", &s.selectionStyle.background },
        { "selectionForeground", &s.selectionStyle.foreground },
        { "selectionForeground", &s.inactiveSelectionStyle.foreground },
        { "selectionBorder", &s.selectionBorder },
        { "inactiveSelection", &s.inactiveSelectionStyle.background },
        { "inactiveSelectionForeground", &s.inactiveSelectionStyle.foreground },
        { "minimapBorder", &s.minimapBorder },
        { "gutter", &s.gutter },
        { "gutterForeground", &s.gutterForeground },
        { "shadow", &s.shadow },
        { "guide", &s.guide },
        { "activeGuide", &s.activeGuide },
        { "activeGuide", &s.stackGuide },
        { "stackGuide", &s.stackGuide },
        { "highlight", &s.highlightStyle.background },
        { "highlightForeground", &s.highlightStyle.foreground },
        { "findHighlight", &s.findHighlightStyle.background },
        { "findHighlightForeground", &s.findHighlightStyle.foreground },
        { "brackets", &s.bracketsOptions.colour },
        { "brackets", &s.bracketContentsOptions.colour },
        { "bracketsForeground", &s.bracketsOptions.colour },
        { "bracketContentsForeground", &s.bracketContentsOptions.colour },
        { "tagsForeground", &s.tagsOptions.colour },
    };
    for (auto& [key, field] : cases)
    {
        ColourScheme::Settings settings = {
            { "background", "white" }, { "foreground", "navy" }, { "selection", "gold" }, { "brackets", "green" }
        };
        settings[key] = "#ff000080";
        s = scheme(settings);
        EXPECT_EQ(hex(*field), "#ff7f7fff") << key;
        EXPECT_EQ(s.transparentSelection, key != std::string("selectionForeground"));
    }
}

TEST(ColourScheme, AKeyWithoutAColourChangesNothing)
{
    for (const char* text : { "no colour", "#00000000", "" })
    {
        const ColourScheme s = scheme({ { "background", text }, { "caret", text }, { "selectionForeground", text } });
        EXPECT_EQ(hex(s.background), "#ffffffff");
        EXPECT_EQ(hex(s.caret), "#000000ff");
        EXPECT_TRUE(s.transparentSelection);
        EXPECT_EQ(s.shadowWidth, 5);
    }
}

TEST(ColourScheme, ShadowWidthFollowsTheBackgroundUnlessGiven)
{
    struct
    {
        const char* background;
        const char* width;
        int expected;
    } cases[] = {
        { "#7f7f7f", "0", 8 },
        { "#000080", "-3", 5 },
        { "#000", "12px", 12 },
    };
    for (auto& c : cases)
        EXPECT_EQ(scheme({ { "background", c.background }, { "shadowWidth", c.width } }).shadowWidth, c.expected);
}

TEST(ColourScheme, OptionsReplaceTheUnderline)
{
    const ColourScheme s = scheme({ { "bracketsOptions", "foreground" },
                                    { "bracketContentsOptions", " underline  squiggly_underline blink" },
                                    { "tagsOptions", "underline" } });
    EXPECT_EQ(s.bracketsOptions.underline, HighlightOptions::noUnderline);
    EXPECT_TRUE(s.bracketsOptions.foreground);
    EXPECT_EQ(s.bracketContentsOptions.underline, HighlightOptions::squigglyUnderline);
    EXPECT_FALSE(s.bracketContentsOptions.foreground);
    EXPECT_EQ(s.tagsOptions.underline, HighlightOptions::solidUnderline);
}

TEST(ColourScheme, TheInverseOfAMiddlingGreyIsWhite)
{
    EXPECT_EQ(hex(inverseColour({ 0.35f, 0.5f, 0.6f, 0 })), "#ffffffff");
    EXPECT_EQ(hex(inverseColour({ 0.4f, 0.4f, 0.8f, 0 })), "#999933ff");
}
