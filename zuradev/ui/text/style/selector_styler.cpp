#include "zuradev/ui/text/style/selector_styler.h"

#include "zuradev/core/string_util.h"
#include "zuradev/core/wide_string.h"
#include "zuradev/ui/text/lexer/plist.h"

#include <tuple>

namespace
{

const InternedString g_key_foreground = global_key_table().lookup("foreground");
const InternedString g_key_background = global_key_table().lookup("background");
const InternedString g_key_font_style = global_key_table().lookup("fontStyle");

// What the settings do not mention stays as it is.
void readStyleDescription(const plist_dict& settings, StyleDescription& description)
{
    if (findValue(settings, g_key_foreground))
        description.foreground = parseColour(readUtf8String(settings, g_key_foreground).str());
    if (findValue(settings, g_key_background))
        description.background = parseColour(readUtf8String(settings, g_key_background).str());
    description.hasFontStyle |= findValue(settings, g_key_font_style) != nullptr;

    std::vector<const_substring> words;
    zevur::split(readOptionalUtf8String(settings, g_key_font_style), " ", words);
    for (const const_substring word : words)
    {
        description.bold |= word == "bold";
        description.italic |= word == "italic";
    }
}

void makeOpaque(color& c, fcolor background)
{
    if (isSet(c) && c.a != 255)
        c = color(blendedColour(c, background));
}

void applyRule(const StyleDescription& rule, StyleDescription& description)
{
    if (isSet(rule.foreground))
        description.foreground = rule.foreground;
    if (isSet(rule.background))
        description.background = rule.background;
    if (rule.hasFontStyle)
    {
        description.bold = rule.bold;
        description.italic = rule.italic;
    }
}

} // namespace

bool StyleDescription::operator<(const StyleDescription& other) const
{
    return std::tie(foreground, background, bold, italic) <
           std::tie(other.foreground, other.background, other.bold, other.italic);
}

void SelectorStyler::loadFromFile(const std::wstring& path)
{
    plist_context context;
    boost::any top;
    parsePropertyList(path, top, &context, true);

    ColourScheme::Settings globals;
    try
    {
        const boost::any* elements = findValue(boost::any_cast<const plist_dict&>(top), g_key_settings);
        if (!elements)
            throw ParseException("Malformed color scheme");
        for (const boost::any& element : boost::any_cast<const plist_array&>(*elements))
            readElement(element, globals);
    }
    catch (const boost::bad_any_cast&)
    {
        throw ParseException("Unable to open color scheme " + toUtf8(path) + ": malformed plist");
    }

    defaultDescription.background = {};
    colourScheme = ColourScheme(globals);
    for (StyleDescription& rule : rules)
    {
        makeOpaque(rule.foreground, colourScheme.background);
        makeOpaque(rule.background, colourScheme.background);
    }
}

// An element with a scope is a rule; one without adds to the global settings.
void SelectorStyler::readElement(const boost::any& value, ColourScheme::Settings& globals)
{
    const auto& element = boost::any_cast<const plist_dict&>(value);
    const boost::any* settingsValue = findValue(element, g_key_settings);
    if (!settingsValue)
        return;
    const auto& settings = boost::any_cast<const plist_dict&>(*settingsValue);

    if (findValue(element, g_key_scope))
    {
        StyleDescription description;
        readStyleDescription(settings, description);
        addRule(readString(element, g_key_scope), description);
        return;
    }
    readStyleDescription(settings, defaultDescription);
    for (const auto& [key, text] : settings)
        globals[key->text().str()] = boost::any_cast<const_substring>(text).str();
}

void SelectorStyler::addRule(const std::wstring& selector, const StyleDescription& description)
{
    selectors.add_selector(toUtf8(selector).c_str());
    rules.push_back(description);
}

const Style* SelectorStyler::calculateStyle(NameStack name)
{
    std::vector<int> matches;
    selectors.all_matches(scopeText(name), &matches);
    StyleDescription description = defaultDescription;
    for (const int index : matches)
        applyRule(rules[index], description);

    const auto [entry, isNew] = styleCache.try_emplace(description);
    if (isNew)
        entry->second = resolve(description);
    return &entry->second;
}

Style SelectorStyler::resolve(const StyleDescription& description) const
{
    Style style;
    if (isSet(description.foreground))
        style.foreground = to_fcolor(description.foreground);
    if (isSet(description.background))
    {
        style.background = to_fcolor(description.background);
        style.defaultBackground = style.background == colourScheme.background;
    }
    style.bold = description.bold;
    style.italic = description.italic;
    return style;
}
