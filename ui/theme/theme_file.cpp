#include "ui/theme/theme_file.h"

#include "base/log.h"
#include "ui/settings/settings.h"
#include "ui/settings/value_conversion.h"
#include "ui/theme/states.h"

namespace
{

constexpr std::pair<std::string_view, uint64_t> attribute_words[] = {
    { "hover", state_hover },
    { "pressed", state_pressed },
    { "clicked", state_clicked },
    { "selected", state_selected },
    { "expanded", state_expanded },
    { "horizontal", state_horizontal },
    { "left", state_left },
    { "right", state_right },
    { "dark", state_dark },
    { "dirty", state_dirty },
    { "file_dark", state_file_dark },
    { "file_medium_dark", state_file_medium_dark },
    { "file_medium", state_file_medium },
    { "file_light", state_file_light },
    { "expandable", state_expandable },
};

// No margin, size or colour comes near this. Far beyond it, layouts overflow and glyphs take all memory.
constexpr double max_property_number = 10'000;

bool has_absurd_number(const value& v)
{
    if (v.is_array())
        return std::ranges::any_of(v.as_vector(), has_absurd_number);
    double number = 0;
    return from_value(v, &number) && !(std::abs(number) <= max_property_number);
}

class rule_reader
{
public:
    rule_reader(const settings* conditions, const texture_finder& find_texture)
        : conditions(conditions), find_texture(find_texture)
    {}

    std::vector<rule> read_rules(const value& file)
    {
        std::vector<rule> rules;
        for (const value& element : elements(file, "top level value must be an array"))
        {
            if (!expect(element.is_map(), "Values within the array must be maps"))
                continue;
            if (std::optional<rule> r = read_rule(element.as_map()))
                rules.push_back(std::move(*r));
        }
        return rules;
    }

    void log_errors() const
    {
        if (!errors.empty())
            log_helper() << "Errors parsing theme:";
        for (const char* message : errors)
            log_helper() << message;
    }

private:
    bool expect(bool holds, const char* message)
    {
        if (!holds)
            errors.push_back(message);
        return holds;
    }

    std::span<const value> elements(const value& list, const char* message)
    {
        return expect(list.is_array(), message) ? list.as_vector() : std::span<const value>();
    }

    std::optional<rule> read_rule(const value_map& entry)
    {
        rule r{ read_selector(entry) };
        bool wanted = true;
        for (const auto& [key, v] : entry)
        {
            if (key == "settings")
                wanted = conditions_hold(v);
            else if (key == "parents")
                r.parents = read_parents(v);
            else if (key != "id" && key != "class" && key != "attributes")
                read_property(key, v, &r);
        }
        if (!wanted || !expect(!r.selector.class_name.empty(), "Rule is missing a class name"))
            return std::nullopt;
        return r;
    }

    selector read_selector(const value_map& entry)
    {
        selector s;
        get_child(entry, "class", &s.class_name);
        if (const value* words = nullptr; get_child(entry, "attributes", &words))
            for (const value& word : elements(*words, "Attributes must be an array"))
                s.attributes |= read_attribute(word);
        return s;
    }

    uint64_t read_attribute(const value& word)
    {
        if (!expect(word.is_string(), "Attribute values must be strings"))
            return 0;
        for (const auto& [name, bit] : attribute_words)
            if (name == word.as_string())
                return bit;
        errors.push_back("Unknown attribute value");
        return 0;
    }

    std::vector<selector> read_parents(const value& list)
    {
        std::vector<selector> parents;
        for (const value& entry : elements(list, "parents must be an array"))
            if (expect(entry.is_map(), "selector must be a map"))
                parents.push_back(read_selector(entry.as_map()));
        return parents;
    }

    bool conditions_hold(const value& list)
    {
        bool all = true;
        for (const value& entry : elements(list, "settings must be an array"))
            if (expect(entry.is_string(), "settings must be strings"))
                all &= condition_holds(entry.as_string());
        return all;
    }

    bool condition_holds(const std::string& condition) const
    {
        const bool negated = condition.starts_with('!');
        const value* setting = conditions ? conditions->find(condition.substr(negated)) : nullptr;
        return (setting && *setting == value(true)) != negated;
    }

    void read_property(const std::string& name, const value& v, rule* r)
    {
        if (v.is_map())
            read_animated_property(name, v.as_map(), r);
        else if (v.is_string() && name.ends_with(".texture"))
            r->add_property(name, find_texture(v.as_string().c_str()));
        else if (is_in_range(v))
            r->add_property(name, v);
    }

    void read_animated_property(const std::string& name, const value_map& motion, rule* r)
    {
        if (!expect(motion.contains("target") && motion.contains("speed"),
                    "Animated properties must have both target and speed specified") ||
            !is_in_range(motion.at("target")))
            return;
        animation_desc desc;
        get_child(motion, "speed", &desc.speed);
        if (std::string curve; get_child(motion, "interpolation", &curve) && curve == "smoothstep")
            desc.interpolation = animation_desc::curve::smoothstep;
        r->add_animated_property(name, motion.at("target"), desc);
    }

    bool is_in_range(const value& v) { return expect(!has_absurd_number(v), "Property value is out of range"); }

    const settings* const conditions;
    const texture_finder& find_texture;
    std::vector<const char*> errors;
};

template <class Property>
void take_over_values(std::vector<Property>* earlier, const std::vector<Property>& later)
{
    for (const Property& p : later)
        if (const auto same = std::ranges::find(*earlier, p.name, &Property::name); same != earlier->end())
            *same = p;
}

// Where two rules mean the same controls, the earlier gets the later's values for the properties that both set.
void merge_rules_with_one_target(std::vector<rule>* rules)
{
    for (auto earlier = rules->begin(); earlier != rules->end(); ++earlier)
        for (auto later = earlier + 1; later != rules->end(); ++later)
            if (earlier->selector == later->selector && earlier->parents == later->parents)
            {
                take_over_values(&earlier->properties, later->properties);
                take_over_values(&earlier->animated_properties, later->animated_properties);
            }
}

} // namespace

std::vector<rule> read_theme_file(const value& file, const settings* conditions, const texture_finder& find_texture)
{
    rule_reader reader(conditions, find_texture);
    std::vector<rule> rules = reader.read_rules(file);
    reader.log_errors();
    merge_rules_with_one_target(&rules);
    return rules;
}
