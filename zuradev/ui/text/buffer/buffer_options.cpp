#include "zuradev/ui/text/buffer/buffer_options.h"

#include "ui/settings/setting_or.h"

namespace
{

constexpr std::pair<const char*, bool BufferOptions::*> switches[] = {
    { "auto_indent", &BufferOptions::autoIndent },
    { "smart_indent", &BufferOptions::smartIndent },
    { "indent_to_bracket", &BufferOptions::indentToBracket },
    { "trim_automatic_white_space", &BufferOptions::trimAutomaticWhiteSpace },
    { "translate_tabs_to_spaces", &BufferOptions::translateTabsToSpaces },
    { "use_tab_stops", &BufferOptions::useTabStops },
};

constexpr std::pair<const char*, BracketKind> bracketKeys[] = {
    { "match_brackets_parens", Parentheses },
    { "match_brackets_square", SquareBrackets },
    { "match_brackets_braces", Braces },
    { "match_brackets_angle", AngleBrackets },
};

} // namespace

void BufferOptions::apply(const settings& layer)
{
    for (auto [key, option] : switches)
        this->*option = setting_or(layer, key, this->*option);
    // In some languages a tab is syntax, whatever a project or a look at the text says.
    translateTabsToSpaces = translateTabsToSpaces && !setting_or(layer, "requires_tabs", false);
    wordSeparators = setting_or(layer, "word_separators", wordSeparators);
    tabSize = std::clamp(setting_or(layer, "tab_size", tabSize), 1, maxTabSize);
    fallbackEncoding = fileEncodingFromDescription(
        setting_or(layer, "fallback_encoding", fileEncodingDescription(fallbackEncoding).str()));

    defaultEncoding = fileEncodingFromDescription(setting_or<std::wstring>(layer, "default_encoding"));

    bracketMask = 0;
    for (auto [key, kind] : bracketKeys)
        if (setting_or(layer, key, kind == Parentheses))
            bracketMask |= kind;
}
