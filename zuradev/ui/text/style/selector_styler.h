#pragma once

#include "base/ref_counted.h"
#include "zuradev/ui/text/scope/name_stack.h"
#include "zuradev/ui/text/scope/scope_selector.h"
#include "zuradev/ui/text/style/colour_scheme.h"

#include <map>

namespace boost
{
class any;
}

// What a rule of a colour scheme says about a style. A colour of four zeros is unset.
struct StyleDescription
{
    // Descriptions that give the same style are equivalent: hasFontStyle takes no part.
    bool operator<(const StyleDescription& other) const;

    color foreground;
    color background;
    bool hasFontStyle = false; // the next two hold, also when they are false
    bool bold = false;
    bool italic = false;
};

// One colour scheme: its global colours, and the rules that give each scope its style. For the main thread.
class SelectorStyler : public ref_counted
{
public:
    // Fills a fresh object from a ".tmTheme" file. Throws ParseException, after which the object is of no use.
    void loadFromFile(const std::wstring& path);
    void addRule(const std::wstring& selector, const StyleDescription& description);

    // Each property comes from the best rule that sets it; among equals, from the last. Scopes that look alike get the
    // same object, which lives as long as this one.
    const Style* calculateStyle(NameStack name);

    ColourScheme colourScheme;

private:
    void readElement(const boost::any& value, ColourScheme::Settings& globals);
    Style resolve(const StyleDescription& description) const;

    StyleDescription defaultDescription;
    std::vector<StyleDescription> rules; // parallel to the selectors
    selector_set selectors;
    std::map<StyleDescription, Style> styleCache;
};
