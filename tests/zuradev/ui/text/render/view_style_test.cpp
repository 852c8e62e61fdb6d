#include "tests/support/log_capture.h"
#include "tests/support/value_literal.h"
#include "tests/support/view_fixture.h"
#include "zuradev/core/wide_string.h"
#include "zuradev/ui/text/layout/unicode_font.h"

#include <gmock/gmock.h>

namespace
{

class ViewStyleTest : public testing::Test
{
protected:
    // With the font "#Null", unless they name another. Each text is applied in place of the one before.
    ViewStyle styleAfter(const std::vector<std::string>& texts)
    {
        ViewStyle style(&engine.canvas);
        for (const std::string& text : texts)
        {
            auto layer = make_sp<settings>(parsed(text).as_map());
            layer->values.try_emplace("font_face", "#Null");
            style.apply(layer);
        }
        return style;
    }

    engine_fixture engine{ { "C++", "Text", "Color Scheme - Default" } };
};

#define READ(expression) [](const ViewStyle& s) { return double(s.expression); }

} // namespace

TEST_F(ViewStyleTest, ReadsAndLimitsItsSettings)
{
    const struct
    {
        std::vector<std::string> applied;
        double (*read)(const ViewStyle&);
        double expected;
    } cases[] = {
        { { "{'tab_size': -1}" }, READ(geometry.tabWidth), 10 },
        { { "{'tab_size': 3.9}" }, READ(geometry.tabWidth), 30 },
        { { "{'tab_size': 4294967297}" }, READ(geometry.tabWidth), 10240 },
        { { "{'tab_size': 2}", "{'tab_size': '8'}" }, READ(geometry.tabWidth), 40 },
        { { "{'wrap_width': 80}" }, READ(geometry.wrapWidth), 800 },
        { { "{'wrap_width': -20}" }, READ(geometry.wrapWidth), 0 },
        { { "{'word_wrap': 'auto', 'syntax': 'Packages/C++/C.tmLanguage'}" }, READ(geometry.wordWrap), false },
        { { "{'word_wrap': false}", "{'word_wrap': 'auto'}" }, READ(geometry.wordWrap), true },
        { { "{'word_wrap': 'false'}", "{'word_wrap': 'maybe'}" }, READ(geometry.wordWrap), false },
        { { "{'line_padding_top': 2.7}", "{}" }, READ(geometry.linePaddingTop), 2 },
        { { "{'line_padding_bottom': -0.5}" }, READ(geometry.linePaddingBottom), -1 },
        { { "{'gutter': false}", "{'gutter': 1}" }, READ(showGutter), false },
        { { "{'inverse_cursor_state': true}" }, READ(inverseCaretState), true },
        { { "{'inverse_cursor_state': true, 'inverse_caret_state': false}" }, READ(inverseCaretState), false },
        { { "{'indent_guide_options': ['draw_normal', 'solid']}" }, READ(indentGuideFlags), 1 },
        { { "{'indent_guide_options': ['draw_active']}" }, READ(indentGuideFlags), 62 },
        { { "{'indent_guide_options': ['draw_active_single', 'active_solid']}" }, READ(indentGuideFlags), 26 },
        { { "{'indent_guide_options': ['draw_normal'], 'draw_indent_guides': false}" }, READ(indentGuideFlags), 0 },
        { { "{'caret_style': 'wide'}" }, READ(caretStyle == CaretStyle::Solid && s.wideCaret), true },
        { { "{'caret_style': 'wide', 'wide_caret': false}" }, READ(wideCaret), false },
        { { "{'caret_style': 'phase'}", "{}" }, READ(caretStyle == CaretStyle::Blink), true },
        { { "{'draw_white_space': 'selection'}" }, READ(drawWhiteSpaceInSelection && !s.drawWhiteSpace), true },
        { { "{'draw_white_space': 'all'}" }, READ(drawWhiteSpaceInSelection && s.drawWhiteSpace), true },
        { { "{'rulers': [1]}", "{'rulers': [7.25, 80]}" }, READ(rulers.at(0)), 72 },
        { { "{'rulers': [1, 'x']}" }, READ(rulers.size()), 0 },
        { { "{'draw_shadows': false}" }, READ(shadowWidth), 0 },
        { { "{'draw_shadows': false}", "{}" }, READ(shadowWidth), 8 },
        { { "{'color_scheme': 'Packages/Color Scheme - Default/Rookery Night.tmTheme'}" },
          READ(background.r < 0.5),
          true },
    };
    for (const auto& c : cases)
        EXPECT_EQ(c.read(styleAfter(c.applied)), c.expected) << c.applied.back();
}

TEST_F(ViewStyleTest, LogsAnUnknownGuideOption)
{
    log_capture log;
    EXPECT_EQ(styleAfter({ "{'indent_guide_options': ['dotty', 'draw_normal']}" }).indentGuideFlags, 57);
    EXPECT_THAT(log.text(), testing::HasSubstr("Unknown indent guide option: dotty"));
}

TEST_F(ViewStyleTest, OnlyMonospacedFontsHaveVariants)
{
    const struct
    {
        std::string face, options;
        float size;
        std::array<unsigned, 4> flags;
    } cases[] = {
        { "Monospace", "'font_size': 'big'", 10, { 0, 1, 16, 17 } },
        { "Monospace", "'font_size': 1, 'font_options': ['no_bold', 'gray_antialias']", 2, { 4, 4, 20, 21 } },
        { "Monospace", "'font_size': 200, 'font_options': ['no_bold', 'no_italic']", 128, { 0, 0, 0, 0 } },
        { "Sans", "'font_size': 13", 13, { 0, 0, 0, 0 } },
    };
    for (const auto& c : cases)
    {
        const FontVariants fonts = styleAfter({ "{'font_face': '" + c.face + "', " + c.options + "}" }).geometry.fonts;
        for (size_t i = 0; i < fonts.size(); ++i)
            EXPECT_EQ(fonts[i], engine.canvas.loadFont(fromUtf8(c.face), c.size, c.flags[i])) << c.options << i;
    }
}
