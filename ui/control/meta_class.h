// The properties that themes set by name. A class lists its own (ui/control/properties.h), and has its base's too.
#pragma once

#include "ui/control/property_owner.h"
#include "ui/settings/value.h"

#include <memory>
#include <string_view>
#include <unordered_map>

// One field of the objects of a class, as a value.
class property
{
public:
    virtual ~property() = default;

    virtual const char* get_name() const = 0;
    virtual value get(const property_owner* object) const = 0;
    // False, and no change, for a value that the field's type does not take.
    virtual bool set(property_owner* object, const value& v) const = 0;
    // Whether the field is already what the value would make it.
    virtual bool holds(const property_owner* object, const value& v) const = 0;
};

// The keys are the properties' own names.
using property_map = std::unordered_map<std::string_view, std::unique_ptr<property>>;

inline property_map create_property_map()
{
    return {};
}

void add_property(property_map* map, std::unique_ptr<property> added);

// Describes a class: its name, which theme rules select, and its properties.
class meta_class
{
public:
    meta_class(const char* name, property_map properties, const meta_class* parent)
        : name(name), parent(parent), properties(std::move(properties))
    {}

    // Looks among the class's own properties, then among those of its bases. Null when there is none.
    const property* find_property(const_substring property_name) const;
    // These answer false, or a null value, when there is no such property.
    bool set_property(property_owner* object, const_substring property_name, const value& v) const;
    value get_property(const property_owner* object, const_substring property_name) const;

    const char* const name;
    const meta_class* const parent; // that of the base class, or null
    const property_map properties;
};
