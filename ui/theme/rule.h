#pragma once

#include "ui/theme/property_animation.h"

#include <span>

class control;

// What a rule asks of one control.
struct selector
{
    bool matches(const control* c) const;
    bool operator==(const selector&) const = default;

    std::string class_name;  // empty for any
    uint64_t attributes = 0; // states that must all be set
};

struct property_value
{
    std::string name;
    ::value value;
};

struct animated_property_value
{
    std::string name;
    ::value value; // the target
    animation_desc desc;
};

// One entry of a theme: which controls it means, and what it makes of their properties.
struct rule
{
    void add_property(const std::string& name, const value& v) { properties.push_back({ name, v }); }
    void add_animated_property(const std::string& name, const value& target, animation_desc desc)
    {
        animated_properties.push_back({ name, target, desc });
    }

    bool matches(const control* c) const;

    ::selector selector;
    std::vector<::selector> parents; // ancestors at any distance, the outermost first
    std::vector<property_value> properties;
    std::vector<animated_property_value> animated_properties;
};

// Writes the properties of the rules that match; of two the later wins. A value that would be overwritten at once is
// never set, so rules that change nothing cause no repaint and no layout. Without `animate` targets are set at once.
void apply_rules(std::span<const rule* const> rules, control* c, bool animate);
void apply_rule(const rule& r, control* c, bool animate);

std::ostream& operator<<(std::ostream& out, const selector& s);
std::ostream& operator<<(std::ostream& out, const property_value& p);
std::ostream& operator<<(std::ostream& out, const animated_property_value& p);
std::ostream& operator<<(std::ostream& out, const rule& r);
