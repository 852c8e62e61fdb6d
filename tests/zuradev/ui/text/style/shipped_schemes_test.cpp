#include "tests/support/package_fixture.h"
#include "tests/zuradev/ui/text/syntax/language_files.h"
#include "zuradev/ui/text/lexer/plist.h"
#include "zuradev/ui/text/style/styler_manager.h"

#include <cmath>
#include <gmock/gmock.h>

using namespace std::string_literals;

namespace
{

// Contrast ratios as the Web Content Accessibility Guidelines define them, and what they ask for.
constexpr double forText = 4.5;
constexpr double forMarks = 3;

double luminance(fcolor c)
{
    const auto linear = [](double x) { return x <= 0.04045 ? x / 12.92 : std::pow((x + 0.055) / 1.055, 2.4); };
    return 0.2126 * linear(c.r) + 0.7152 * linear(c.g) + 0.0722 * linear(c.b);
}

double contrast(fcolor a, fcolor b)
{
    const double ratio = (luminance(a) + 0.05) / (luminance(b) + 0.05);
    return std::max(ratio, 1 / ratio);
}

struct ShippedScheme : testing::TestWithParam<const char*>
{
    package_fixture packages{ { "Color Scheme - Default" } };
    Running<StylerManager> manager;
    ScopeTable scope;
    const std::wstring path = L"Packages/Color Scheme - Default/Rookery " + fromUtf8(GetParam()) + L".tmTheme";
    const SP<Styler> styler = manager->load(path);
};

} // namespace

INSTANTIATE_TEST_SUITE_P(Rookery, ShippedScheme, testing::Values("Night", "Day"),
                         [](auto& info) { return info.param; });

// The loader passes over both kinds of slip without a word.
TEST_P(ShippedScheme, HasNoFaultySelectorOrColour)
{
    EXPECT_THAT(packages.shown_errors(), testing::IsEmpty());

    plist_context context;
    boost::any top;
    parsePropertyList(path, top, &context, false);
    const auto& elements = boost::any_cast<plist_array&>(boost::any_cast<plist_dict&>(top).at(g_key_settings));
    ASSERT_FALSE(elements.empty());
    for (const boost::any& element : elements)
    {
        const auto& rule = boost::any_cast<const plist_dict&>(element);
        const std::string selector = readOptionalUtf8String(rule, g_key_scope).str();
        const char* error = nullptr;
        parse_selector(selector.c_str(), &error);
        EXPECT_EQ(error, nullptr) << selector;

        const auto& settings = boost::any_cast<const plist_dict&>(rule.at(g_key_settings));
        for (const auto& [key, value] : settings)
        {
            const const_substring name = key->text();
            const bool isColour = name != "fontStyle" && name != "shadowWidth" && !name.ends_with("Options") &&
                                  name != "selectionForeground"; // which is unset on purpose
            EXPECT_EQ(isSet(parseColour(readUtf8String(settings, key).str())), isColour) << name << " of " << selector;
        }
    }
}

TEST_P(ShippedScheme, ConventionalScopesStandOutAndStayLegible)
{
    const ColourScheme& scheme = styler->colourScheme();
    EXPECT_TRUE(scheme.transparentSelection);
    const fcolor caretLine = lerp(scheme.lineHighlight.a, scheme.lineHighlight, scheme.background);
    const Style* plain = styler->style(scope("source"));
    for (const char* name : { "comment.line",
                              "string.quoted",
                              "string.regexp",
                              "string constant.character.escape",
                              "constant.numeric",
                              "keyword.control",
                              "keyword.operator",
                              "keyword.control.preprocessor",
                              "storage.type",
                              "entity.name.function",
                              "entity.name.type",
                              "entity.name.tag",
                              "entity.other.inherited-class",
                              "entity.other.attribute-name",
                              "variable.parameter",
                              "variable.language",
                              "support.function",
                              "support.type",
                              "invalid.illegal",
                              "invalid.deprecated",
                              "markup.heading",
                              "markup.bold",
                              "markup.raw",
                              "markup.inserted",
                              "markup.deleted",
                              "markup.changed",
                              "meta.diff.range",
                              "message.error",
                              "bookmarks",
                              "string source string" })
    {
        const Style* style = styler->style(scope("source "s + name));
        EXPECT_NE(style, plain) << name;
        for (fcolor behind : { style->defaultBackground ? scheme.background : style->background, caretLine,
                               scheme.selectionStyle.background, scheme.inactiveSelectionStyle.background })
            EXPECT_GE(contrast(style->foreground, behind), forText) << name;
    }

    for (const Style& style : { scheme.highlightStyle, scheme.findHighlightStyle })
        EXPECT_GE(contrast(style.foreground, style.background), forText);
    for (fcolor mark :
         { scheme.caret, scheme.gutterForeground, scheme.bracketsOptions.colour, scheme.tagsOptions.colour })
        EXPECT_GE(contrast(mark, scheme.background), forMarks) << mark;
}
